import { CallWindow } from '../window';
import type { GroupCall } from './call';

/** Opens the window of a call, which goes with it. */
export function openScreen(call: GroupCall): void {
  const window = new CallWindow({ cls: 'gcall', title: call.title, icon: 'group', act: (name) => call.action(name) });
  call.window = window;
  call.signal.addEventListener('abort', () => window.close());
}

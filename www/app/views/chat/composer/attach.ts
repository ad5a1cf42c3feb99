import { onActs } from '#kit/actions';
import { pickFiles } from '#kit/files';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import { haptic } from '#kit/touch';
import type { ChatView } from '../view';
import { addAttachments, type TrayOptions } from './tray';

const VISUAL = 'image/*,video/*';

/** Everything that can be sent besides typed text. */
const ENTRIES = [
  { key: 'gallery', icon: 'image', label: 'Галерея', run: (view: ChatView) => pick(view, VISUAL, true) },
  { key: 'camera', icon: 'camera', label: 'Камера', run: (view: ChatView) => pick(view, 'image/*', false, 'environment') },
  { key: 'video', icon: 'video', label: 'Видео', run: (view: ChatView) => pick(view, 'video/*', false, 'environment') },
  { key: 'file', icon: 'file', label: 'Файл', run: (view: ChatView) => pick(view, '*/*', true, undefined, { asFile: true }) },
] as const;

async function pick(view: ChatView, accept: string, multiple: boolean, capture?: 'environment', options?: TrayOptions): Promise<void> {
  addAttachments(view, await pickFiles(accept, multiple, capture), options);
}

export function attachMenu(view: ChatView): void {
  if (view.isSecret) return;
  haptic(8);
  const tile = (entry: (typeof ENTRIES)[number]) =>
    html`<button class="qa" data-act="${entry.key}">${icon(entry.icon)}${entry.label}</button>`;
  const { body, close, signal } = sheet({ title: 'Отправить', body: html`<div class="qa-grid">${ENTRIES.map(tile)}</div>` });
  view.signal.addEventListener('abort', close, { signal });
  const acts = ENTRIES.map(({ key, run }) => {
    const act = () => {
      close();
      void run(view);
    };
    return [key, act] as const;
  });
  onActs(body, Object.fromEntries(acts));
}

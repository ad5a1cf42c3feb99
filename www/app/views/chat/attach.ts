import type { ChatView } from './view';

/** Everything that can be sent besides typed text. */
export function attachMenu(_view: ChatView): void {}

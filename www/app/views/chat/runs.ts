import type { ChatView } from './view';

/** Marks the ends of the runs of one sender: around one row, or in the whole list. */
export function group(_view: ChatView, _around?: Element | null): void {}

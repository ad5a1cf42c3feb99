import type { Message } from '#core/types';
import type { ChatView } from './view';

/** Fills the list when the conversation opens: the local messages first, then the service's. */
export async function loadList(_view: ChatView): Promise<void> {}

/** Brings the list in line with the loaded messages. Rows whose message is unchanged stay as they are. */
export function renderAll(_view: ChatView): void {}

/** Adds the row of one new message. */
export function appendMsg(_view: ChatView, _msg: Message): void {}

/** Builds the row of a changed message anew, if it has one. */
export function updateRow(_view: ChatView, _msg: Message): void {}

/** Scrolls to a message and flashes it. */
export function jumpTo(_view: ChatView, _id: number): void {}

/** Scrolls to a message, after loading its surroundings when it isn't in the list. */
export async function jumpOrLoad(_view: ChatView, _id: number): Promise<void> {}

/** Marks the conversation as read, a moment after the last call. */
export function markRead(_view: ChatView): void {}

import type { ChatView } from './view';

/** Draws what stands at the foot of the conversation, into the page's `.composer` element. Text, caret and focus stay. */
export function renderComposer(_view: ChatView): void {}

/** Repaints the send button. */
export function updateBtn(_view: ChatView): void {}

/** Focuses the field when nothing else should have the focus. */
export function focusComposer(_view: ChatView): void {}

/** Holds the focus in the field across a send, so that the on-screen keyboard stays. */
export function keepComposerFocus(_view: ChatView): void {}

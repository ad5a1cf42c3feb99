import { type Html, none } from '#kit/html';
import type { ChatView } from './view';

/** Draws who the chat is with, the action buttons, the status line and the call banner. */
export function renderHead(_view: ChatView): void {}

export function renderStatus(_view: ChatView): void {}

export function renderPinned(_view: ChatView): void {}

/** The label after a member's name in a group: their role, or what an owner or admin is called. */
export const memberTag = (_view: ChatView, _userId: number): Html | null => none;

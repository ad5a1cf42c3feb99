/*
 * Each view counts as at its bottom, and scrolling does nothing.
 */
import type { ChatView } from './view';

export const isAtBottom = (_view: ChatView, _px = 80): boolean => true;

export function scrollBottom(_view: ChatView, _smooth = false): void {}

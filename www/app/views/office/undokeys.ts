import { letterOf } from '#kit/keys';
import { overlayStack } from '#kit/overlays';
import type { EditorHost } from './types';

const FIELDS = 'input:not([type="color"]), textarea, [contenteditable]';

/** Ctrl+Z and Ctrl+Y work in the whole page of the document. In text fields they keep their usual effect. */
export function onUndoKeys({ body, signal }: Pick<EditorHost, 'body' | 'signal'>, undo: () => void, redo?: () => void): void {
  const onKey = (event: KeyboardEvent) => {
    const letter = letterOf(event);
    if (!(event.ctrlKey || event.metaKey) || event.altKey || !(letter === 'z' || (letter === 'y' && !event.shiftKey))) return;
    const act = letter === 'z' && !event.shiftKey ? undo : redo;
    if (!act || (event.target as Element).closest(FIELDS) || overlayStack.length || body.closest('[inert]')) return;
    event.preventDefault();
    act();
  };
  document.addEventListener('keydown', onKey, { signal });
}

/*
 * Gives the studio its shortcuts with Ctrl or Cmd: S saves the current file, Shift+S all files,
 * Enter restarts the bot, and the backquote key brings up the terminal.
 */
import { showError } from '#kit/actions';
import { letterOf } from '#kit/keys';
import { overlayStack } from '#kit/overlays';
import { stack } from '#kit/pages';
import { toast } from '#kit/toast';
import type { Studio } from './studio';

const saveOne = async (studio: Studio) => {
  if (await studio.saveFile()) toast('Сохранено');
};

const actOf = (event: KeyboardEvent): ((studio: Studio) => unknown) | undefined => {
  if (letterOf(event) === 's') return event.shiftKey ? (studio) => studio.saveAll() : saveOne;
  if (event.key === 'Enter') return (studio) => studio.restart();
  // `code` names the physical key, so this also works in layouts where that key types another
  // character.
  if (event.key === '`' || event.code === 'Backquote') {
    return (studio) => {
      studio.bring('term');
      studio.focusTerminal();
    };
  }
  return undefined;
};

/** The shortcuts of the whole window. They come before those of the editor and the terminal. */
export function studioKeys(studio: Studio): void {
  const onKey = (event: KeyboardEvent) => {
    // AltGr can arrive as Ctrl+Alt, so combinations with Alt stay free for typing characters.
    if (!(event.ctrlKey || event.metaKey) || event.altKey || stack.at(-1) !== studio.entry) return;
    const act = actOf(event);
    if (!act) return;
    event.preventDefault();
    event.stopPropagation();
    // A held key or an open overlay runs nothing, but the browser's own action, such as saving the
    // page, is still suppressed.
    if (!event.repeat && !overlayStack.length) void Promise.resolve(act(studio)).catch(showError);
  };
  document.addEventListener('keydown', onKey, { capture: true, signal: studio.signal });
}

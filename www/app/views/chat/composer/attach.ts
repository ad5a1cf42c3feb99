/*
 * Opens a sheet with the kinds of attachments that the features offer for this chat, and runs the
 * one that is tapped.
 */
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import { haptic } from '#kit/touch';
import { choicesOf, gather } from '../feature';
import type { ChatView } from '../view';

const ORDER =
  'gallery camera video file gif poll checklist sticker music location contact scheduled document game spoiler once transfer gift paid giveaway';

/** The kinds of attachments that can be encrypted. */
const SECRET = ['gallery', 'camera', 'video', 'file', 'sticker'];

export function attachMenu(view: ChatView): void {
  haptic(8);
  // Secret chats keep just the kinds listed in `SECRET`; a new kind stays hidden there until its
  // key is added.
  const choices = choicesOf(gather('attachMenu'), ORDER, view).filter(({ key }) => !view.isSecret || SECRET.includes(key));
  const { body, close, signal } = sheet({
    title: 'Отправить',
    menu: true,
    body: html`<div class="qa-grid">${choices.map(
      (choice) => html`<button class="qa" data-key="${choice.key}">${icon(choice.icon)}${choice.label}</button>`,
    )}</div>`,
  });
  // The sheet closes along with the view. The listener is bound to the sheet's own signal, so that
  // it needn't last as long as the view.
  view.signal.addEventListener('abort', close, { signal });
  body.addEventListener('click', ({ target }) => {
    const key = (target as Element).closest<HTMLElement>('.qa')?.dataset.key;
    const choice = choices.find((one) => one.key === key);
    // A tap between the buttons finds no choice and leaves the sheet open.
    if (!choice) return;
    close();
    void choice.run();
  });
}

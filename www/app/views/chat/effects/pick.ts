/*
 * Lays out the known effects as buttons in a sheet and turns the user's tap into the result of one
 * promise.
 */
import { animEmoji } from '#kit/emoji';
import { html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { EFFECTS } from '#media/effects';
import './pick.css';

/** Resolves with the chosen effect, or null. */
export const pickEffect = (): Promise<string | null> =>
  new Promise((resolve) => {
    let picked: string | null = null;
    const { body, close } = sheet({
      title: 'Отправить с эффектом',
      body: html`<div class="effects">${EFFECTS.map(({ key, emoji, label }) => html`<button data-key="${key}">${animEmoji(emoji, 48)}  ${label}</button>`)}</div>`,
      // Both ways out end here: a tap stores its key before it closes the sheet, so closing
      // without a tap resolves with null.
      onClose: () => resolve(picked),
    });
    body.addEventListener('click', ({ target }) => {
      const key = (target as Element).closest<HTMLElement>('[data-key]')?.dataset.key;
      if (!key) return;
      picked = key;
      close();
    });
  });

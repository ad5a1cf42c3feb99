import { fill, html } from '#kit/html';
import { type ButtonState, type ThemeParams, words } from './messages';

export type Kind = 'main' | 'sec';

/** A button's state as the page has sent it: any field may be missing or have a wrong type. */
export type ButtonGiven = { [Name in keyof ButtonState]?: unknown };

/** Draws one of the two buttons below a page, with the page's colours or else the application's. */
export function drawBtn(button: HTMLButtonElement, state: ButtonGiven, kind: Kind, theme: ThemeParams): void {
  const { is_visible, is_active, text, is_progress_visible, has_shine_effect } = state;
  button.hidden = is_visible !== true;
  fill(button, html`<span>${words(text)}</span>`);
  button.disabled = is_active === false;
  button.classList.toggle('busy', is_progress_visible === true);
  button.classList.toggle('shine', has_shine_effect === true);

  const colour = (value: unknown): string => (typeof value === 'string' && CSS.supports('color', value) ? value : '');
  let [ground, ink] = [colour(state.color), colour(state.text_color)];
  // `www/web-app.ts` sends the theme's colours when the page hasn't chosen any.
  if (ground === theme.button_color && ink === theme.button_text_color) [ground, ink] = ['', ''];
  const otherwise = kind === 'main' ? '#fff' : theme.button_color;
  button.style.setProperty('--fill', ground);
  button.style.setProperty('--ink', ink || (ground && otherwise));
}

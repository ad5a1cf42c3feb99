import { afterFrame } from '#core/async';

/** The text styles of most screens, as in `tokens.css`. */
const STYLES = ['title', 'head', 'name', 'body', 'sub', 'cap'];

/** Draws a text of each style. The first one costs the browser some milliseconds, which would delay the first screens. */
export async function prepareLetters(): Promise<void> {
  const line = document.createElement('p');
  line.ariaHidden = 'true';
  line.style.cssText = 'position: fixed; visibility: hidden;';
  line.textContent = 'Чат 0 ₽';
  document.body.append(line);
  for (const style of STYLES) {
    line.style.font = `var(--f-${style})`;
    await afterFrame();
  }
  line.remove();
}

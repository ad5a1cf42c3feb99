import { afterFrame } from '#core/async';

/** How the texts of most screens begin, as `tokens.css` has it. */
const STYLES = ['title', 'head', 'name', 'body', 'sub', 'cap'];

/** The first text of a size and weight costs the browser some milliseconds: spent here, they hold up no screen that opens later. */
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

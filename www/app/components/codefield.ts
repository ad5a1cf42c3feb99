import { $, $$, h, html } from '#kit/html';
import './codefield.css';

/** The length of mailed codes. */
const LENGTH = 6;

interface CodeFieldOptions {
  label?: string;
  /** A plain text field for codes of other lengths. */
  plain?: boolean;
  /** Called when six digits are entered. */
  whole?(): void;
}

/** A field for a code: six cells with a digit each. */
export function codeField({ label = 'Код', plain, whole }: CodeFieldOptions): { el: HTMLElement; input: HTMLInputElement } {
  const el = h(
    plain
      ? html`<label class="field"><input maxlength="11" autocomplete="one-time-code" autocapitalize="none" placeholder=" "><span class="field-name">${label}</span></label>`
      : html`<div class="code"><input inputmode="numeric" autocomplete="one-time-code" aria-label="${label}">${Array.from({ length: LENGTH }, () => html`<i></i>`)}</div>`,
  );
  const input = $<HTMLInputElement>('input', el)!;
  const paint = () => {
    const { value } = input;
    for (const [i, cell] of $$('i', el).entries()) {
      cell.textContent = value[i] ?? '';
      cell.classList.toggle('active', document.activeElement === input && i === Math.min(value.length, LENGTH - 1));
    }
  };
  input.onfocus = input.onblur = paint;
  let typed = '';
  input.oninput = (event) => {
    // Mails group the digits, and pasted codes contain spaces.
    if (!plain) input.value = input.value.replace(/\D/g, '').slice(0, LENGTH);
    paint();
    const code = input.value.trim();
    // A seventh key changes nothing. Pasting the same code again is another try.
    const oneKey = (event as InputEvent).data?.length === 1;
    if (/^\d{6}$/.test(code) && !(oneKey && code === typed)) whole?.();
    typed = code;
  };
  // In a form, Enter submits the form.
  input.addEventListener('keydown', ({ key }) => key === 'Enter' && !input.form && input.value.trim() && whole?.());
  return { el, input };
}

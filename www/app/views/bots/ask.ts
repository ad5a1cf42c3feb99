import { bindForm, field } from '#kit/form';
import { $, html } from '#kit/html';
import { readyToType } from '#kit/overlays';
import { sheet } from '#kit/sheet';

interface Options {
  /** Takes the text, also an empty one. What it refuses can be corrected at once. */
  send?(text: string): Promise<unknown>;
  /** For addresses and names: no capital letters, no spelling. */
  plain?: boolean;
}

/** Asks for one text in a sheet, and gives it trimmed; null when the sheet was closed without it. */
export function prompt2(
  title: string,
  value: string,
  max: number,
  multiline = false,
  placeholder = title,
  { send, plain }: Options = {},
): Promise<string | null> {
  return new Promise((resolve) => {
    let answer: string | null = null;
    const { el, body, close } = sheet({
      title,
      body: html`<form class="form bot-ask">${field('text', placeholder, { value, max, lines: multiline, plain })}</form>`,
      foot: html`<button type="button" class="btn primary wide">Сохранить</button>`,
      onClose: () => resolve(answer),
    });
    bindForm($<HTMLFormElement>('form', body)!, {
      button: $('.sheet-foot > .btn', el),
      async submit({ text }) {
        await send?.(text);
        answer = text;
        close();
      },
    });
    const input = $<HTMLInputElement>('[name]', body)!;
    readyToType(input);
    input.setSelectionRange(value.length, value.length);
  });
}

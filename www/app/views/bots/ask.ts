import { bindForm, field } from '#kit/form';
import { $, html } from '#kit/html';
import { readyToType } from '#kit/overlays';
import { sheet } from '#kit/sheet';

interface Wanted {
  title: string;
  label?: string;
  value: string;
  max: number;
  /** Has several lines. */
  lines?: boolean;
  /** For addresses and names: no capital letters, no spelling. */
  plain?: boolean;
}

/** Asks for one text in a sheet. `send` takes it, also an empty one; what it refuses can be corrected at once. */
export function prompt2({ title, label = title, value, ...look }: Wanted, send: (text: string) => Promise<unknown>): void {
  const { el, body, close } = sheet({
    title,
    body: html`<form class="form bot-ask">${field('text', label, { value, ...look })}</form>`,
    foot: html`<button type="button" class="btn primary wide">Сохранить</button>`,
  });
  bindForm($<HTMLFormElement>('form', body)!, {
    button: $('.sheet-foot > .btn', el),
    async submit({ text }) {
      await send(text);
      close();
    },
  });
  const input = $<HTMLInputElement>('[name]', body)!;
  readyToType(input);
  input.setSelectionRange(value.length, value.length);
}

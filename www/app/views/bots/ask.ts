import { bindForm, field } from '#kit/form';
import { $, html } from '#kit/html';
import { readyToType } from '#kit/overlays';
import { sheet } from '#kit/sheet';

interface Wanted {
  title: string;
  label?: string;
  value: string;
  max: number;
  /** A field with several lines. */
  lines?: boolean;
  /** No automatic capitals and no spell checking, for addresses and names. */
  plain?: boolean;
}

/** Asks for a text in a sheet. `send` also gets an empty text. If it rejects, the sheet shows the error and stays open. */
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

import { onActs } from '#kit/actions';
import { $, $$, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';

interface Options {
  /** The fields' label, which gets a number. */
  label: string;
  /** The label of the button that adds a field. */
  more: string;
  /** The number of fields at first, and at most. */
  first: number;
  most: number;
  /** The greatest length of each text. */
  max: number;
  /** An element beside each field. */
  beside?(at: number): Html;
}

/**
 * Puts numbered fields into an empty box, and a button that adds more. Enter leads to the next field. The returned
 * function reads the trimmed texts; some may be empty.
 */
export function manyFields(box: HTMLElement, { label, more, first, most, max, beside }: Options): () => string[] {
  const rows = h(html`<div class="poll-rows"></div>`);
  const adder = h(html`<button type="button" class="btn ghost small" data-act="more">${icon('plus', 20)}${more}</button>`);
  const fields = () => $$<HTMLInputElement>('input', rows);
  const add = () => {
    const at = fields().length;
    if (at === most) return;
    rows.append(
      h(
        html`<div><label class="field"><input placeholder=" " autocomplete="off" enterkeyhint="next" maxlength="${max}"><span class="field-name">${label} ${at + 1}</span></label>${beside?.(at)}</div>`,
      ),
    );
    adder.hidden = at + 1 === most;
  };
  const go = (field: HTMLInputElement | undefined) => {
    field?.focus();
    field?.scrollIntoView({ block: 'nearest' });
  };
  for (let i = 0; i < first; i++) add();
  box.append(rows, adder);
  onActs(box, {
    more: () => {
      add();
      go(fields().at(-1));
    },
  });
  rows.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    const at = fields().indexOf($(':focus', rows) as HTMLInputElement);
    if (at === fields().length - 1) add();
    go(fields()[at + 1]);
  });
  return () => fields().map(({ value }) => value.trim());
}

import { onActs } from '#kit/actions';
import { $, $$, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';

interface Options {
  /** What each field is called, before its number. */
  label: string;
  /** The button that adds one. */
  more: string;
  /** How many there are at first, and at most. */
  first: number;
  most: number;
  /** The most characters of each. */
  max: number;
  /** What stands beside a field. */
  beside?(at: number): Html;
}

/**
 * Puts numbered fields into an empty box, and a button that adds more of them. Enter leads from each to the next. Gives
 * what is written in them, trimmed; some may be empty.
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

import { after } from '#core/async';
import { $, $$, fill, type Html } from '#kit/html';
import './typing.css';

/**
 * A list above the field that offers to complete what is being typed. A tap chooses, and so do Enter and Tab the
 * marked row, which the arrows move. Rows are buttons.
 */
export interface Offers {
  /** Shows rows. Enter takes the one at the given place; without a place, it goes on doing what it does. */
  show(rows: Html, at?: number): void;
  close(): void;
}

export function offers(list: HTMLElement, field: HTMLTextAreaElement, choose: (row: HTMLElement) => void): Offers {
  const rows = () => $$('button', list);
  const marked = () => $('.marked', list);
  const mark = (row: HTMLElement | undefined) => {
    marked()?.classList.remove('marked');
    row?.classList.add('marked');
    row?.scrollIntoView({ block: 'nearest' });
  };
  const close = () => {
    list.hidden = true;
    list.replaceChildren();
  };
  const take = (row: HTMLElement) => {
    close();
    choose(row);
  };
  list.addEventListener('click', ({ target }) => {
    const row = (target as Element).closest('button');
    if (row) take(row);
  });
  const onKey = (event: KeyboardEvent): boolean => {
    const all = rows();
    const row = marked();
    const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0;
    if (step) mark(all.at((all.indexOf(row as HTMLElement) + step + (row || step > 0 ? 0 : 1)) % all.length));
    else if (event.key === 'Escape') close();
    else if (row && !event.shiftKey && (event.key === 'Enter' || event.key === 'Tab')) take(row);
    else return false;
    return true;
  };
  // Ahead of the field's own keys, which would send the message.
  field.addEventListener(
    'keydown',
    (event) => {
      if (list.hidden || event.isComposing || !onKey(event)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
  // A tap on a row may take the focus first.
  field.addEventListener('blur', () => after(200, () => document.activeElement !== field && close()));
  return {
    show(content, at = -1) {
      fill(list, content);
      list.hidden = false;
      mark(rows()[at]);
    },
    close,
  };
}

import { plural } from '#common/format';
import { debounce, latest } from '#core/async';
import { announce } from '#kit/announce';
import { $, $$, fill, type Html, h, html } from '#kit/html';
import { typeOver } from '#kit/typeover';
import './suggestions.css';

interface Options<T> {
  /** Matches the text before the caret while a word can be completed. Its group is that word. */
  word: RegExp;
  find(word: string): Promise<readonly T[]>;
  row(item: T): Html;
  /** Replaces the word. */
  text(item: T): string;
  /** The suggestion that Enter takes at once. Without it, the user first chooses one with the arrow keys. */
  first?(items: readonly T[], word: string): number;
  /** How long to wait after the last key, in ms. */
  wait?: number;
  signal: AbortSignal;
}

const WAIT = 180;
let lists = 0;

/** Offers completions while the user types, in a list at the top of `host`. The field keeps the focus. */
export function suggestions<T>(field: HTMLTextAreaElement | HTMLInputElement, host: HTMLElement, options: Options<T>): void {
  const { word, find, row, text, first, wait = WAIT, signal } = options;
  const name = `suggestions-${++lists}`;
  const list = h(html`<div class="suggestions" role="listbox" aria-label="Подсказки" hidden></div>`);
  host.prepend(list);
  const begin = latest();
  let items: readonly T[] = [];

  const typed = (): string | undefined => word.exec(field.value.slice(0, field.selectionStart ?? 0))?.[1];
  /** The focus stays in the field, so `aria-activedescendant` tells screen readers the marked suggestion. */
  const markField = () => {
    const marked = !list.hidden && $('[aria-selected="true"]', list);
    if (marked) field.setAttribute('aria-activedescendant', marked.id);
    else field.removeAttribute('aria-activedescendant');
  };
  const hide = () => {
    begin();
    soon.cancel();
    list.hidden = true;
    markField();
  };
  const soon = debounce(wait, async () => {
    const current = begin();
    const found = await find(typed() ?? '').catch(() => []);
    if (!current() || signal.aborted) return;
    items = found;
    list.hidden = !items.length;
    const marked = first?.(items, typed() ?? '');
    fill(
      list,
      html`${items.map((item, at) => html`<button type="button" role="option" id="${name}-${at}" aria-selected="${at === marked}" data-at="${at}">${row(item)}</button>`)}`,
    );
    markField();
    if (items.length) announce(plural(items.length, 'подсказка', 'подсказки', 'подсказок'));
  });
  const choose = (item: T) => {
    const caret = field.selectionStart ?? 0;
    const words = text(item);
    // Replaces a space that already follows.
    const end = caret + Number(words.endsWith(' ') && field.value[caret] === ' ');
    typeOver(field, words, caret - (typed()?.length ?? 0), end);
    field.focus();
    hide();
  };
  const onInput = () => {
    // The answer to the earlier word may still come.
    begin();
    if (typed() === undefined) hide();
    else soon();
  };
  const onKey = (event: KeyboardEvent) => {
    if (list.hidden || event.isComposing) return;
    const rows = $$('button', list);
    const at = rows.findIndex((one) => one.ariaSelected === 'true');
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) {
      const next = rows.at((at < 0 && step < 0 ? at : at + step) % rows.length);
      for (const one of rows) one.ariaSelected = String(one === next);
      next?.scrollIntoView({ block: 'nearest' });
      markField();
    } else if (event.key === 'Escape') hide();
    else if (at >= 0 && (event.key === 'Enter' || event.key === 'Tab')) choose(items[at]);
    else return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };

  field.addEventListener('input', onInput, { signal });
  // Before the field's own handler, so that the Enter that chooses doesn't send the message.
  host.addEventListener('keydown', onKey, { signal, capture: true });
  field.addEventListener('blur', () => setTimeout(hide, 200), { signal });
  list.addEventListener('mousedown', (event) => event.preventDefault());
  list.addEventListener('click', ({ target }) => {
    const at = (target as Element).closest<HTMLElement>('[data-at]')?.dataset.at;
    if (at) choose(items[Number(at)]);
  });
  signal.addEventListener('abort', () => {
    hide();
    list.remove();
  });
  onInput();
}

/*
 * Keeps a date of birth as a "YYYY-MM-DD" string in a form field and lets the user change it with
 * wheels. A string is parsed to a `Day` for display and for the start of the wheels, and the
 * chosen `Day` is formatted back. Whatever doesn't parse becomes an empty value, so the field's
 * value and its text agree.
 */
import { ageText, yearsSince } from '#core/people/birthday';
import { askDate, type Day, daysIn, inWords, two } from './datewheels';
import { $, fill, h, html } from './html';
import { icon } from './icons';
import { haptic } from './touch';

/**
 * Both ends count: in 2025 the wheel runs from 2019 down to 1925, which is 95 years.
 */
const YOUNGEST = 6;
const OLDEST = 100;

function parse(value: string): Day | null {
  // Without a match the three parts are undefined, each comparison with them is false, and the
  // result is null. "2001-02-29" matches but fails on `daysIn`, which gives 28.
  const [year, month, day] = (/^(\d{4})-(\d\d)-(\d\d)$/.exec(value) ?? []).slice(1).map(Number);
  return month >= 1 && month <= 12 && day >= 1 && day <= daysIn(year, month) ? { year, month, day } : null;
}

const format = ({ year, month, day }: Day): string => [year, two(month), two(day)].join('-');

const age = ({ year, month, day }: Day): string => ageText(yearsSince(year, month, day));

export interface DateField extends HTMLElement {
  /** "YYYY-MM-DD" or empty. */
  value: string;
  /**
   * Sets the value and redraws the field. Assigning to `value` alone leaves the old text on the
   * screen.
   */
  show(value: string): void;
}

/** A form field for a date of birth, with its `value`. */
export function birthField(start = '', { label = 'Дата рождения', optional = true } = {}): DateField {
  const field = h<DateField>(html`<div class="date-field"></div>`);
  const set = (value: string) => {
    const date = parse(value);
    field.value = date ? value : '';
    fill(
      field,
      html`
        <button type="button" class="item">
          <span class="tile orange">${icon('gift', 20)}</span>
          <span class="grow"><small>${label}${optional && ' · необязательно'}</small>
            ${date ? html`<b>${inWords(date)} · ${age(date)}</b>` : html`<span class="unset">Не указана</span>`}</span>
          ${!date && icon('chevron', 18)}
        </button>
        ${date && html`<button type="button" class="icon-btn" title="Очистить" aria-label="Очистить">${icon('close', 16)}</button>${icon('chevron', 18)}`}`,
    );
  };
  // The listener sits on the field because `set` replaces the buttons inside it. For the same
  // reason the focus is put on the new `.item` after each change.
  field.addEventListener('click', async (event) => {
    if ((event.target as Element).closest('.icon-btn')) {
      haptic(6);
      set('');
      $('.item', field)?.focus();
      return;
    }
    const value = await pickDate(field.value);
    // Null means that the sheet was closed without a choice, so the old date stays.
    if (value === null) return;
    set(value);
    $('.item', field)?.focus();
  });
  field.show = set;
  set(start);
  return field;
}

/** Asks for a date of birth. Null when the user closes the sheet. */
export async function pickDate(start = ''): Promise<string | null> {
  const newest = new Date().getFullYear() - YOUNGEST;
  const years = Array.from({ length: OLDEST - YOUNGEST + 1 }, (_, i) => newest - i);
  const date = await askDate({ title: 'Дата рождения', start: parse(start) ?? { year: 2000, month: 1, day: 1 }, years, note: age });
  return date && format(date);
}

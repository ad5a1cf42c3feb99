import { MONTHS, pluralForm } from '#core/format';
import { $, fill, h, html } from './html';
import { icon } from './icons';
import { sheet } from './sheet';
import { haptic } from './touch';
import { wheel } from './wheel';

const MONTH_NAMES = ['Январь', 'Февраль', 'Март', 'Апрель', 'Май', 'Июнь', 'Июль', 'Август', 'Сентябрь', 'Октябрь', 'Ноябрь', 'Декабрь'];
const YOUNGEST = 6;
const OLDEST = 100;

interface Day {
  year: number;
  /** 1 to 12. */
  month: number;
  day: number;
}

const daysIn = (year: number, month: number): number => new Date(year, month, 0).getDate();

/** Dates travel as "YYYY-MM-DD"; anything else is no date. */
function parse(value: string): Day | null {
  const [year, month, day] = (/^(\d{4})-(\d\d)-(\d\d)$/.exec(value) ?? []).slice(1).map(Number);
  return month >= 1 && month <= 12 && day >= 1 && day <= daysIn(year, month) ? { year, month, day } : null;
}

const format = ({ year, month, day }: Day): string => [year, String(month).padStart(2, '0'), String(day).padStart(2, '0')].join('-');

const inWords = ({ year, month, day }: Day): string => `${day} ${MONTHS[month - 1]} ${year}`;

function age({ year, month, day }: Day): string {
  const now = new Date();
  const birthdayCame = now.getMonth() + 1 > month || (now.getMonth() + 1 === month && now.getDate() >= day);
  const years = now.getFullYear() - year - (birthdayCame ? 0 : 1);
  return `${years} ${pluralForm(years, 'год', 'года', 'лет')}`;
}

/** "5 марта 1990" for "1990-03-05". */
export function fmtDate(value: string): string {
  const date = parse(value);
  return date ? inWords(date) : '';
}

export interface DateField extends HTMLElement {
  /** "YYYY-MM-DD" or empty. */
  value: string;
}

/** A form field for a date of birth; whoever sends the form reads its `value`. */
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
  field.addEventListener('click', async (event) => {
    if ((event.target as Element).closest('.icon-btn')) {
      haptic(6);
      set('');
      $('.item', field)?.focus();
      return;
    }
    const value = await pickDate(field.value);
    if (value === null) return;
    set(value);
    $('.item', field)?.focus();
  });
  set(start);
  return field;
}

const upTo = (count: number): number[] => Array.from({ length: count }, (_, i) => i + 1);

/** Asks for a date of birth; null when the sheet is closed without one. */
export function pickDate(start = ''): Promise<string | null> {
  return new Promise((resolve) => {
    const newest = new Date().getFullYear() - YOUNGEST;
    const years = upTo(OLDEST - YOUNGEST + 1).map((n) => newest + 1 - n);
    const date = parse(start) ?? { year: 2000, month: 1, day: 1 };
    let chosen: string | null = null;

    const { el, body, signal, close } = sheet({
      title: 'Дата рождения',
      body: html`<div class="date-preview" aria-live="polite"></div><div class="wheels"></div>`,
      foot: html`<button class="btn primary wide">Готово</button>`,
      onClose: () => resolve(chosen),
    });

    const take = () => {
      date.year = years[year.index()];
      date.month = month.index() + 1;
      const length = daysIn(date.year, date.month);
      date.day = Math.min(day.index() + 1, length);
      if (day.el.childElementCount !== length) {
        day.fill(upTo(length));
        day.jump(date.day - 1);
      }
      fill($('.date-preview', body)!, html`<b>${inWords(date)}</b><small>${age(date)}</small>`);
    };
    const day = wheel('День', upTo(daysIn(date.year, date.month)), take, signal);
    const month = wheel('Месяц', MONTH_NAMES, take, signal);
    const year = wheel('Год', years, take, signal);
    $('.wheels', body)!.append(day.el, month.el, year.el);
    day.jump(date.day - 1);
    month.jump(date.month - 1);
    year.jump(newest - date.year);
    take();

    $('.primary', el)!.addEventListener('click', () => {
      take();
      haptic(10);
      chosen = format(date);
      close();
    });
  });
}

/*
 * Drives the date and moment fields and their sheets by keyboard and click, then reads the result
 * from the preview, the field or the returned promise. The clock stands still at noon on 1 March
 * 2025, and the expected ages and limits count from there. Sheets are looked up in the whole
 * document, so a test that opens a second one first waits until the last is gone.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '/www/styles/index.css';
import { birthField, pickDate } from './datepick';
import { $, $$ } from './html';
import { momentField, momentText, pickMoment } from './moment';

// Just `Date` is replaced: timeouts go on in real time, which `vi.waitFor` needs, while ages don't
// depend on the day of the run.
beforeAll(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2025, 2, 1, 12) }));
afterAll(() => void vi.useRealTimers());
afterEach(() => document.body.replaceChildren());

test.each([
  ['1990-03-05', '5 марта 1990'],
  ['1990-3-5', ''],
  ['1990-13-05', ''],
  ['2001-02-29', ''],
  ['', ''],
])('%j reads "%s"', (value, text) => {
  expect(birthField(value).textContent).toContain(text || 'Не указана');
  // The form must not send a value that the field doesn't show.
  expect(birthField(value).value).toBe(text && value);
});

// The first two lie on either side of a birthday: on 1 March 2025 one turns 18, the other stays 17
// for one more day. 1914 lies beyond the years of the wheel, yet the field shows it.
test.each([
  ['2007-03-01', '18 лет'],
  ['2007-03-02', '17 лет'],
  ['2004-02-28', '21 год'],
  ['2002-12-31', '22 года'],
  ['1914-01-01', '111 лет'],
])('whoever was born on %s is %s old', (value, age) => expect(birthField(value).textContent).toContain(` · ${age}`));

const turn = async (name: string, keys: string): Promise<void> => {
  $(`[aria-label="${name}"]`)!.focus();
  await userEvent.keyboard(keys);
};
/**
 * `textContent` joins the date and the note without a space, so 2004 and "20 лет" read as "200420
 * лет".
 */
const preview = (text: string) => vi.waitFor(() => expect($('.date-preview')?.textContent).toBe(text));
const days = () => $$('[aria-label="День"] > *').length;

test('the day stays within its month', async () => {
  const picked = pickDate('2004-03-31');
  await preview('31 марта 200420 лет');
  await turn('Месяц', '{ArrowUp}');
  await preview('29 февраля 200421 год');
  expect(days()).toBe(29);
  // Years run from newest to oldest, so down leads from 2004 to 2003, where 29 February has to
  // become the 28th.
  await turn('Год', '{ArrowDown}');
  await preview('28 февраля 200322 года');
  expect(days()).toBe(28);
  $('.btn.primary')!.click();
  expect(await picked).toBe('2003-02-28');
});

test('what the wheels are turning to counts when the sheet is confirmed at once', async () => {
  const picked = pickDate();
  await preview('1 января 200025 лет');
  await turn('Год', '{Home}');
  await turn('Месяц', '{End}');
  // There is no wait for the preview here, so the click itself has to read the wheels. The first
  // year is 2025 − 6 = 2019.
  $('.btn.primary')!.click();
  expect(await picked).toBe('2019-12-01');
});

test('the field keeps its date until another is chosen', async () => {
  const field = birthField('1990-03-05', { optional: false });
  document.body.append(field);
  expect(field.textContent).not.toContain('необязательно');
  $('.item', field)!.click();
  $('[data-close]')!.click();
  await vi.waitFor(() => expect($('.sheet')).toBeNull());
  expect(field.value).toBe('1990-03-05');
  // Clearing runs before the handler's first `await`, so the value can be checked at once.
  $('[title="Очистить"]', field)!.click();
  expect(field.value).toBe('');
  expect(field.textContent).toContain('Не указана');
  expect($('[title="Очистить"]', field)).toBeNull();
});

test('a moment can lie in any year, and only where it may', async () => {
  const far = new Date(1905, 0, 31, 23, 59).getTime();
  let picked = pickMoment({ start: far });
  await preview('31 января 1905, 23:59вторник');
  await turn('Часы', '{Home}');
  await turn('Месяц', '{ArrowDown}');
  await preview('28 февраля 1905, 00:59вторник');
  $('.btn.primary')!.click();
  expect(momentText((await picked)!)).toBe('28 февраля 1905, 00:59');

  await vi.waitFor(() => expect($('.sheet')).toBeNull());
  picked = pickMoment({ start: Date.now(), from: Date.now() });
  await turn('Часы', '{Home}');
  // 1 March, 00:00 lies before `from`, which is noon of that day. One day further, 00:00 is
  // allowed.
  await vi.waitFor(() => expect($<HTMLButtonElement>('.btn.primary')!.disabled).toBe(true));
  await turn('День', '{ArrowDown}');
  await vi.waitFor(() => expect($<HTMLButtonElement>('.btn.primary')!.disabled).toBe(false));
  $('.btn.primary')!.click();
  expect(momentText((await picked)!)).toBe('2 марта 2025, 00:00');
});

test('a field for a moment begins where it stands, and holds the number that was chosen', async () => {
  const start = new Date(2025, 2, 5, 9, 30).getTime();
  const field = momentField('Начало', { start });
  document.body.append(field);
  expect(field.moment).toBe(start);
  field.click();
  await preview('5 марта 2025, 09:30среда');
  await turn('День', '{ArrowDown}');
  await preview('6 марта 2025, 09:30четверг');
  $('.btn.primary')!.click();
  await vi.waitFor(() => expect(field.textContent).toContain('6 марта 2025, 09:30'));
  expect(field.moment).toBe(new Date(2025, 2, 6, 9, 30).getTime());
});

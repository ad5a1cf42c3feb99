/*
 * Tests the times offered for a reminder and the path through the form for an own time. The first
 * test fixes the date and compares the choices with a table, and the second follows a request from
 * the sheet to the toast.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { service, until } from '#core/standin';
import { $ } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { momentsOnOffer, remindAbout } from './remind';

afterEach(() => {
  vi.useRealTimers();
});

const HOUR = 3_600_000;

test.each([
  ['a Friday before six', '2027-01-01T17:59', ['2027-01-01T19:00', '2027-01-02T09:00', 'В понедельник в 9:00', '2027-01-04T09:00']],
  ['a Friday at six', '2027-01-01T18:00', ['2027-01-02T09:00', 'В понедельник в 9:00', '2027-01-04T09:00']],
  ['a Sunday night', '2027-01-03T23:30', ['2027-01-04T09:00', 'В понедельник в 9:00', '2027-01-04T09:00']],
  ['a Monday', '2027-01-04T20:00', ['2027-01-05T09:00', 'Через неделю', '2027-01-11T09:00']],
])('on %s the moments fit the day', (_, now, [...wanted]) => {
  // Only `Date` is faked, since the choices depend on nothing but the current time.
  vi.useFakeTimers({ now: new Date(now), toFake: ['Date'] });
  const [short, hour, long, ...fixed] = momentsOnOffer();
  expect([short, hour, long].map(({ value }) => value! - Date.now())).toEqual([HOUR / 3, HOUR, 3 * HOUR]);
  const last = fixed.at(-1)!;
  const moments = fixed.map(({ value }) => new Date(value!).getTime());
  // The label stands second from the end of a row. Taking it out leaves just the times, and the
  // copy made in the parameters keeps the table unchanged.
  const [label] = wanted.splice(-2, 1);
  expect(last.label).toBe(label);
  expect(moments).toEqual(wanted.map((at) => new Date(at).getTime()));
});

test('an own time goes to the service as a number, with the note', async () => {
  document.body.innerHTML = '<div id="app"></div>';
  void remindAbout({ id: 5, chat_id: 7, type: 'text', created_at: 0 });
  await until(() => expect($('.sheet .action:last-child')).not.toBeNull());
  $('.sheet .action:last-child')!.click();
  await until(() => expect($('[name="note"]')).not.toBeNull());
  $<HTMLInputElement>('[name="note"]')!.value = ' Билеты ';
  const now = Date.now();
  $('form .btn.primary')!.click();
  const request = await service.next('POST /api/reminders');
  const { at } = request.body as { at: number };
  // In UTC a plain minus would give -0, which the matcher tells apart from 0.
  expect(request.body).toMatchObject({ message_id: 5, at: expect.any(Number), note: 'Билеты', tz: 0 - new Date().getTimezoneOffset() });
  // The form proposes a time one hour ahead, and the check allows a minute of difference.
  expect(Math.abs(at - now - HOUR)).toBeLessThan(60_000);
  request.answer({ when: 'сегодня' });
  await until(() => expect($('.toast')?.textContent).toBe('⏰ Напомню сегодня'));
  closePanels();
});

/*
 * Sets a reminder for a message, at a ready time or at one entered in a form. `remindAbout` shows
 * the choices: a ready time goes straight to `remind`, and the last entry leads to `askMoment`,
 * whose form ends in `remind` too. Both ways share one `resend`, so a repeated attempt for the
 * same message and note is recognized as the same wish.
 */
import { LENGTHS } from '#common/limits';
import type { Message } from '#common/types';
import { api } from '#core/api';
import { resender } from '#core/net/resend';
import { showError } from '#kit/actions';
import { bindForm, field } from '#kit/form';
import { h, html } from '#kit/html';
import { clockOn, isAhead, momentField } from '#kit/moment';
import { type ActionItem, actionSheet, sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const YEAR = 365 * 24 * HOUR;

/** The times to choose from, in the device's time zone. */
export function momentsOnOffer(): ActionItem<number>[] {
  const now = new Date();
  // Sunday is 0. `(8 - day) % 7 || 7` counts the days to the next Monday: 3 from Friday, 1 from
  // Sunday, and on a Monday 0 becomes 7, which is why the label changes that day.
  const day = now.getDay();
  const soon = (label: string, wait: number): ActionItem<number> => ({ label, icon: 'clock', value: now.getTime() + wait });
  return [
    soon('Через 20 минут', 20 * MINUTE),
    soon('Через 1 час', HOUR),
    soon('Через 3 часа', 3 * HOUR),
    ...(now.getHours() < 18 ? [{ label: 'Сегодня в 19:00', icon: 'moon', value: clockOn(0, 19) } as const] : []),
    { label: 'Завтра в 9:00', icon: 'sun', value: clockOn(1, 9) },
    { label: day === 1 ? 'Через неделю' : 'В понедельник в 9:00', icon: 'calendar', value: clockOn((8 - day) % 7 || 7, 9) },
  ];
}

/** Asks for a time and sets a reminder for a message. The service sends it. */
export async function remindAbout(message: Message, note = ''): Promise<void> {
  // The value 0 stands for an own time. A closed sheet gives null, which is also falsy, so null
  // has to be checked first.
  const own = { label: 'Выбрать дату и время…', icon: 'edit', value: 0 } as const;
  const at = await actionSheet([...momentsOnOffer(), own], 'Напомнить об этом сообщении');
  if (at === null) return;
  if (!at) return askMoment(message, note);
  try {
    await remind(message, at, note);
  } catch (error) {
    showError(error);
  }
}

const resend = resender();

async function remind({ id }: Message, at: number, note: string): Promise<void> {
  // `getTimezoneOffset` is negative east of UTC, so the sign is turned: UTC+3 is sent as 180.
  const asked = { message_id: id, at, note, tz: -new Date().getTimezoneOffset() };
  // The key ignores the time: at a second attempt "in an hour" is a different time, but the same wish.
  const { when } = await resend([id, note], (key) => api.post<{ when: string }>('/api/reminders', { ...asked, key }));
  haptic(15);
  toast(`⏰ Напомню ${when}`);
}

function askMoment(message: Message, note: string): void {
  const when = momentField('Дата и время', { start: Date.now() + HOUR, from: Date.now(), to: Date.now() + YEAR });
  const form = h<HTMLFormElement>(html`
    <form class="form">${field('note', 'Заметка (необязательно)', { value: note, max: LENGTHS.reminder })}<button class="btn primary wide">Напомнить</button></form>`);
  form.prepend(when);
  const { close } = sheet({ title: 'Когда напомнить?', body: form });
  bindForm(form, {
    submit: async (values) => {
      // The chosen time may have passed while the form was open. The sheet then stays open.
      if (!when.moment || !isAhead(when.moment)) return;
      await remind(message, when.moment, values.note || note);
      // Reached only after success, so a failed request leaves the form and its input in place.
      close();
    },
  });
}

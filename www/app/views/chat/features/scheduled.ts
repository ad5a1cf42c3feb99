/*
 * Sends the typed text later, at a preset or a chosen time, and opens the list of what is waiting.
 * The send menu entries end in `submitText` with `schedule_at`, in milliseconds.
 */
import type { Feature } from '../feature';
import { submitText } from '../sending/send';
import type { ChatView } from '../view';

const HOUR = 3_600_000;

/** `#kit/moment` loads with the first menu that needs it. */
const moments = () => import('#kit/moment');

/**
 * Returns a menu action, so the moment is worked out at the press and not when the menu is built.
 * `sendOn(1, 9)` is 9:00 tomorrow.
 */
const sendOn = (days: number, hour: number) => async (view: ChatView, text: string) =>
  submitText(view, text, { schedule_at: (await moments()).clockOn(days, hour) });

async function sendAtChosen(view: ChatView, text: string): Promise<void> {
  const { isAhead, pickMoment } = await moments();
  // The picker starts an hour from now and allows up to 365 days ahead.
  const at = await pickMoment({ start: Date.now() + HOUR, from: Date.now(), to: Date.now() + 365 * 24 * HOUR });
  // Time passes while the picker is open, so the choice is tested again before sending.
  if (at && isAhead(at)) await submitText(view, text, { schedule_at: at });
}

const openList = async (view: ChatView) => (await import('../scheduled/list')).scheduledList(view);

/**
 * The evening entry shows until 19:59 on the device's clock, which leaves at least an hour before
 * 21:00.
 */
export const feature: Feature = {
  sendMenu: [
    { key: 'inHour', icon: 'clock', label: 'Через 1 час', run: (view, text) => submitText(view, text, { schedule_at: Date.now() + HOUR }) },
    { key: 'tonight', icon: 'moon', label: 'Сегодня в 21:00', when: () => new Date().getHours() < 20, run: sendOn(0, 21) },
    { key: 'tomorrow', icon: 'sun', label: 'Завтра в 9:00', run: sendOn(1, 9) },
    { key: 'pickTime', icon: 'edit', label: 'Выбрать дату и время…', run: sendAtChosen },
  ],
  attachMenu: [{ key: 'scheduled', icon: 'clock', label: 'Отложенные', run: openList }],
  chatMenu: [
    {
      key: 'scheduled',
      icon: 'clock',
      label: 'Отложенные сообщения',
      when: (view) => view.canPost && !view.isSecret,
      run: openList,
    },
  ],
};

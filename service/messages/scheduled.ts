/*
 * Keeps texts that are to be sent later. Storing one adds a row and sets a timer that carries the
 * row's id, and moving it to another time updates both. The sending itself isn't done here:
 * whoever handles the timer finds the text by that id.
 */
import type { Scheduled } from '#common/types';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import type { Draft } from './posting';
import type { MessageRow } from './tables';

export interface ScheduledRow extends Pick<MessageRow, 'chat_id' | 'text' | 'topic_id' | 'saved_folder'> {
  id: number;
  user_id: number;
  send_at: number;
  /** Why it couldn't be sent at its time. */
  refused?: string | null;
}

declare module '../base/database' {
  interface Tables {
    scheduled: ScheduledRow;
  }
}

declare module '../base/timers' {
  interface Due {
    'scheduled message': ScheduledRow['id'];
  }
}

/**
 * 366 days in milliseconds, so the same date next year is in reach even across a leap day.
 */
const YEAR = 366 * 86_400_000;

/**
 * Both ends of the range are allowed. NaN fails the comparisons and is refused just like a value
 * that isn't a number.
 */
function timeOf(at: unknown): number {
  const now = Date.now();
  return typeof at === 'number' && at >= now && at <= now + YEAR ? at : refuse(400, 'Выберите время в будущем');
}

/** Stores a text to be sent later. */
export function schedule({ db, timers }: Service, draft: Draft, at: unknown): ScheduledRow {
  if (draft.type !== 'text') refuse(400, 'Отложить можно только текст');
  const { chat_id, text, topic_id, saved_folder, sender_id = 0 } = draft;
  // The row comes before the timer, which needs its id. A bad time is refused while the arguments
  // are built, so no row is left behind.
  const row = db.add('scheduled', { user_id: sender_id, chat_id, text, topic_id, saved_folder, send_at: timeOf(at) });
  timers.set('scheduled message', row.send_at, row.id, row.id);
  return row;
}

export const waiting = ({ db }: Service, id: number): ScheduledRow =>
  db.get('scheduled', id) ?? refuse(404, 'Сообщение уже отправлено или удалено');

/** Changes the time of a scheduled text, and returns its record. */
export function waitsUntil(service: Service, id: number, at: unknown): Scheduled {
  const row = waiting(service, id);
  // An unchanged time skips the range check, so it is accepted even if it has passed meanwhile.
  if (row.send_at === at) return recordOf(row);
  const send_at = timeOf(at);
  service.timers.set('scheduled message', send_at, id, id);
  // A new time also clears the reason of an earlier refusal.
  return recordOf(service.db.change('scheduled', row, { send_at, refused: null }));
}

/** The record of a scheduled text for its writer. */
export const recordOf = ({ id, chat_id, text, send_at, refused }: ScheduledRow): Scheduled => ({
  id,
  chat_id,
  type: 'text',
  text,
  send_at,
  refused,
});

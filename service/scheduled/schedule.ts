import type { Scheduled } from '../../www/app/core/types';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import type { Draft } from '../messages/posting';
import type { ScheduledRow } from './tables';

const YEAR = 366 * 86_400_000;

/** Keeps a text until its time. */
export function schedule({ db, timers }: Service, draft: Draft, at: unknown): Scheduled {
  const now = Date.now();
  if (draft.type !== 'text') refuse(400, 'Отложить можно только текст');
  if (typeof at !== 'number' || at < now || at > now + YEAR) refuse(400, 'Выберите время в будущем');
  const { chat_id, text, topic_id, saved_folder, key } = draft;
  const user_id = draft.sender_id as number;
  // Whoever asks twice, for want of an answer, has written one text. The time may be another one by then.
  const taken = key && db.one<ScheduledRow>`SELECT * FROM scheduled WHERE user_id = ${user_id} AND chat_id = ${chat_id} AND key = ${key}`;
  const row = taken
    ? db.change('scheduled', taken, { send_at: at })
    : db.add('scheduled', { user_id, chat_id, text, topic_id, saved_folder, send_at: at, key });
  timers.set('scheduled message', at, row.id, row.id);
  return recordOf(row);
}

/** A text that waits, as its writer sees it. */
export const recordOf = ({ id, chat_id, text, send_at }: ScheduledRow): Scheduled => ({ id, chat_id, type: 'text', text, send_at });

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
  const { chat_id, text, topic_id, saved_folder } = draft;
  const row = db.add('scheduled', { user_id: draft.sender_id as number, chat_id, text, topic_id, saved_folder, send_at: at });
  timers.set('scheduled message', at, row.id, row.id);
  return recordOf(row);
}

/** A text that waits, as its writer sees it. */
export const recordOf = ({ id, chat_id, text, send_at }: ScheduledRow): Scheduled => ({ id, chat_id, type: 'text', text, send_at });

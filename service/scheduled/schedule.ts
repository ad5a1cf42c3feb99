import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import type { Draft } from '../messages/posting';

const YEAR = 366 * 86_400_000;

/** Keeps a text until its time. */
export function schedule({ db, timers }: Service, draft: Draft, at: unknown): object {
  const now = Date.now();
  if (draft.type !== 'text') refuse(400, 'Отложить можно только текст');
  if (typeof at !== 'number' || at < now || at > now + YEAR) refuse(400, 'Выберите время в будущем');
  const { chat_id, text, topic_id, saved_folder } = draft;
  const { id } = db.add('scheduled', { user_id: draft.sender_id as number, chat_id, text, topic_id, saved_folder, send_at: at });
  timers.set('scheduled message', at, id, id);
  return { id, chat_id, type: 'text', text, send_at: at };
}

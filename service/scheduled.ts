/*
 * Holds texts until their time and then posts them. `schedule` checks and stores a row and passes
 * it to `wait`, which sets timers until `send` can post it. Timers live in memory but rows are
 * stored, so `scheduled` must run at start to set them again.
 */
import { mayWrite, ownChat } from './access';
import type { MessageRow, ScheduledRow, UserRow } from './data';
import { Refusal, refuse } from './http';
import { post } from './posting';
import type { Service } from './service';

const YEAR = 366 * 86_400_000;
/** Timers can't wait longer than 24 days. */
const LONGEST = 86_400_000;

type Draft = Omit<MessageRow, 'id' | 'created_at'>;

/** Keeps a text until its time. */
export function schedule(service: Service, draft: Draft, at: unknown): object {
  const now = Date.now();
  if (draft.type !== 'text') refuse(400, 'Отложить можно только текст');
  if (typeof at !== 'number' || at < now || at > now + YEAR) refuse(400, 'Выберите время в будущем');
  const { chat_id, text, topic_id, saved_folder } = draft;
  const user_id = draft.sender_id as number;
  const row = service.data.scheduled.put({
    id: service.data.store.next('scheduled'),
    user_id,
    chat_id,
    text,
    topic_id,
    saved_folder,
    send_at: at,
  });
  wait(service, row);
  return { id: row.id, chat_id, type: 'text', text, send_at: at };
}

/**
 * Long waits go in steps of at most a day: with 2.5 days left it wakes after one day, again after
 * another, and sends half a day later. A time already past counts as zero.
 */
function wait(service: Service, row: ScheduledRow): void {
  const left = row.send_at - Date.now();
  service.after(Math.min(Math.max(left, 0), LONGEST), () => (left > LONGEST ? wait(service, row) : send(service, row)));
}

function send(service: Service, row: ScheduledRow): void {
  const { data, log } = service;
  // The row may be gone by the time the timer fires. It is deleted before posting, so a text that
  // is refused isn't tried again.
  if (!data.scheduled.get(row.id)) return;
  data.scheduled.delete(row.id);
  const { chat_id, text, topic_id, saved_folder, user_id } = row;
  try {
    const { chat, member } = ownChat(service, chat_id, data.users.get(user_id) as UserRow);
    mayWrite(service, chat, member);
    post(service, { chat_id, sender_id: user_id, type: 'text', text, topic_id, saved_folder });
  } catch (error) {
    // They may have left the chat since.
    if (!(error instanceof Refusal)) log(String(error));
  }
}

/** Texts whose time came while the service was off go out at once. */
export function scheduled(service: Service): void {
  for (const row of service.data.scheduled.values()) wait(service, row);
}

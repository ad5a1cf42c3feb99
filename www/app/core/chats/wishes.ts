import type { Chat } from '#common/types';
import { wished } from '../wishes';

type Fields = Record<string, unknown>;

/** The service's values of those fields of chats that the user has changed here. */
const confirmed = new Map<number, Fields>();

export const fieldOf = (id: number, key: string): string => `${key} of chat ${id}`;

/** The service's value of a field. From the first call on, `withWishes` keeps it apart from the user's own. */
export function confirmedOf({ id, ...chat }: Chat, key: string): unknown {
  const fields = confirmed.get(id) ?? {};
  confirmed.set(id, fields);
  if (!(key in fields)) fields[key] = (chat as Fields)[key];
  return fields[key];
}

/** Puts the user's changes into a record that may be older than they are. `part` is what the service has just sent. */
export function withWishes(chat: Chat, part: object = chat): Chat {
  const fields = confirmed.get(chat.id);
  if (!fields) return chat;
  const now: Fields = { ...chat };
  for (const key of Object.keys(fields)) {
    if (part === chat || key in part) fields[key] = (part as Fields)[key];
    now[key] = wished(fieldOf(chat.id, key), fields[key]);
  }
  return now as unknown as Chat;
}

import type { Chat } from '#common/types';
import { wished } from '../wishes';

type Fields = Record<string, unknown>;

/** What the service says of those fields of chats that the user has changed here. */
const said = new Map<number, Fields>();

export const fieldOf = (id: number, key: string): string => `${key} of chat ${id}`;

/** The field as the service knows it. From now on it shows as the user wishes it, whatever comes meanwhile. */
export function saidOf({ id, ...chat }: Chat, key: string): unknown {
  const fields = said.get(id) ?? {};
  said.set(id, fields);
  if (!(key in fields)) fields[key] = (chat as Fields)[key];
  return fields[key];
}

/** What the service says of a chat, or of a `part` of it, may be from before a change that it is yet to agree to. */
export function withWishes(chat: Chat, part: object = chat): Chat {
  const fields = said.get(chat.id);
  if (!fields) return chat;
  const now: Fields = { ...chat };
  for (const key of Object.keys(fields)) {
    if (part === chat || key in part) fields[key] = (part as Fields)[key];
    now[key] = wished(fieldOf(chat.id, key), fields[key]);
  }
  return now as unknown as Chat;
}

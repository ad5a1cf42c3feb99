/*
 * Runs one function over every exception of a chat, wherever it is kept: in the rows of its
 * topics, and in the chat's own row for categories and the general channel.
 */
import type { Overwrite, Overwrites } from '#common/records/server';
import type { Service } from '../base/service';
import type { ChatRow, TopicRow } from './tables';

/** Changes all exceptions in the channels and categories of a chat: those for everybody, for roles and for single members. */
export function changeOverwrites({ db }: Service, chat: ChatRow, change: (entry: Overwrite) => Overwrite): ChatRow {
  const all = (entries: Record<string, Overwrite>) => Object.fromEntries(Object.entries(entries).map(([id, one]) => [id, change(one)]));
  const changed = <T extends { overwrites?: Overwrites | null }>(place: T): T => {
    const { everyone, roles, users } = place.overwrites ?? {};
    // A place without exceptions comes back as it was. Otherwise a new object is built, in which
    // missing roles or users become empty maps.
    return everyone ? { ...place, overwrites: { everyone: change(everyone), roles: all(roles ?? {}), users: all(users ?? {}) } } : place;
  };
  for (const topic of db.all<TopicRow>`SELECT * FROM topics WHERE chat_id = ${chat.id} AND overwrites IS NOT NULL`)
    db.change('topics', topic, { overwrites: changed(topic).overwrites });
  return db.change('chats', chat, { categories: chat.categories?.map(changed), general: chat.general && changed(chat.general) });
}

import { all, checkCall, checkChat, checkMessage, number, object, record, text, time, word } from '#core/records';
import type { Role } from '#core/types';
import type { ServerChannel, ServerData, ServerEvent, ServerEvents } from './types';

/** What the answers about a server pass on their way in. */

export const checkRole = record<Role>({ id: number, name: text, color: text, icon: text, position: number }, ['id'], { name: '' });

const channel = record<ServerChannel>(
  {
    ...{ id: number, title: text, about: text, icon: text, kind: word, category: text, position: number, slowmode: number },
    ...{ user_limit: number, last_message: checkMessage, overwrites: object, voice: checkCall, voice_status: text },
  },
  ['id'],
  { title: '', category: null, position: 0, overwrites: null },
);

export const serverData = record<ServerData>(
  {
    ...{ chat: checkChat, categories: all(text), channels: all(channel), roles: all(checkRole), category_overwrites: object },
    ...{ online: number, members_count: number, events: object, rules: object, catalog: object },
  },
  ['chat', 'channels'],
  {
    ...{ categories: [], roles: [], category_overwrites: {}, online: 0, members_count: 0 },
    ...{ events: { count: 0, live: null }, catalog: { listed: false } },
  },
);

const event = record<ServerEvent>(
  {
    ...{ id: number, title: text, description: text, starts_at: time, ends_at: time, cover: text, place: text, interested: number },
    channel: record<NonNullable<ServerEvent['channel']>>({ id: number, kind: word, title: text }, ['id'], { title: '' }),
  },
  ['id', 'starts_at'],
  { title: '', description: '', place: '', interested: 0 },
);
export const serverEvents = record<ServerEvents>({ events: all(event) }, ['events']);

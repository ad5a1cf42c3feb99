/*
 * Registers the request handlers through which a server's settings and the rights of its everyone
 * group are read and changed, plus a lookup of one member's rights. Each handler first gets the
 * server and the asker's membership from `serverFor`, which is also given the right needed, or
 * from `serverOf`. The two that write then check the body, change the `chats` row, log the
 * difference and tell the members. A listener on 'chat record' adds some of the same settings to
 * the records of server chats.
 */
import { CHANNEL_RIGHTS, HINTS, RIGHTS, SERVER_RIGHTS } from '#common/chats/rights';
import type { PermsCheck, ServerPerms } from '#common/records/server';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { chatFor } from '../chatlist/records';
import { changedWords, logOnServer } from '../chats/audit';
import { tellChat } from '../chats/members';
import { ChatRights, everyoneIn, rightsOf, VERIFY_LEVELS } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import { tellRights } from '../roles/chat';
import { changedInWords, everyoneFrom } from '../roles/ranks';
import { serverFor, serverOf } from './records';

/**
 * Flat list of the right keys from all groups of `SERVER_RIGHTS`, in group order.
 */
const ALL = SERVER_RIGHTS.flatMap(([, keys]) => keys);

/** The names of the settings in the server's log. */
const WORDS = {
  website: 'сайт',
  voice_sounds: 'звуки в голосовых',
  perms: 'свой ник',
  verification: 'проверка новичков',
  afk_channel: 'AFK-канал',
  afk_timeout: 'время до AFK',
};

function siteFrom(value: unknown): string | null {
  const address = check.text(value, 'Сайт', 300);
  if (!address) return null;
  const whole = /^[a-z][a-z\d+.-]*:/i.test(address) ? address : `https://${address}`;
  return /^https?:$/.test(URL.canParse(whole) ? new URL(whole).protocol : '') ? whole : refuse(400, 'Сайт: нужен адрес вида https://…');
}

/** Requests to change the settings of a server. */
export function settings(service: Service): void {
  const { db, events, routes } = service;

  events.on('chat record', ({ record, chat }) => {
    if (!chat.server) return;
    const { website = null, voice_sounds = true } = chat;
    Object.assign(record, { website, voice_sounds, change_nick: !!everyoneIn(chat).change_nick });
  });

  routes.on('POST /api/servers/:id/settings', ({ me, id, body }) => {
    const { chat, member } = serverFor(service, id, me, 'change_info');
    // Holds only the settings named in the body, so those left out keep their values.
    const changes: Partial<ChatRow> = {};
    if ('website' in body) changes.website = siteFrom(body.website);
    if ('voice_sounds' in body) changes.voice_sounds = check.flag(body.voice_sounds, 'Звуки');
    // Shares the `perms` column with the `/everyone` request, but here only `change_nick` is
    // accepted.
    if ('change_nick' in body) changes.perms = everyoneFrom(service, chat, member, body, ['change_nick']);
    if ('verification' in body) {
      const level = check.id(body.verification, 'Уровень проверки');
      // A level is an index into `VERIFY_LEVELS`, so a number past its end is refused.
      changes.verification = VERIFY_LEVELS[level] ? level : refuse(400, 'Такого уровня проверки нет');
    }
    if ('afk_channel' in body) {
      // Null turns the AFK channel off and skips the test below.
      const voice = body.afk_channel === null ? null : check.id(body.afk_channel, 'AFK-канал');
      const topic = db.get('topics', voice);
      const isVoice = topic?.chat_id === id && (topic.kind === 'voice' || topic.kind === 'video');
      // The channel must belong to this server, be voice or video, and be visible to the asker. A
      // hidden one gets the same 404 as a missing one.
      if (voice !== null && !(isVoice && new ChatRights(service, chat).sees(member, voice))) refuse(404, 'Такого голосового канала нет');
      changes.afk_channel = voice;
    }
    // Capped at 1440, so 2000 is stored as 1440; 0 is falsy and becomes 5.
    if ('afk_timeout' in body) changes.afk_timeout = Math.min(check.id(body.afk_timeout, 'AFK'), 24 * 60) || 5;
    const changed = db.change('chats', chat, changes);
    // `chat` serves as the state before the change, to be compared with `changes`.
    logOnServer(service, id, 'settings', me, { details: { changed: changedWords(chat, changes, WORDS) } });
    // The record is built separately for each reader, and once more for the asker as the reply.
    tellChat(service, id, 'chat', (reader) => chatFor(service, changed, reader));
    return chatFor(service, changed, me.id);
  });

  routes.on('GET /api/servers/:id/perms', ({ me, id }): ServerPerms => {
    const { chat, member } = serverOf(service, id, me);
    const { verification = 0, afk_channel = null, afk_timeout = null } = chat;
    return {
      perms: Object.fromEntries(ALL.map((key) => [key, RIGHTS[key].label])),
      hints: HINTS,
      groups: SERVER_RIGHTS,
      channel_keys: CHANNEL_RIGHTS,
      own: [...rightsOf(service, chat, member)],
      roles: [...new ChatRights(service, chat).roles.values()].map(({ chat_id: _, perms: __, ...role }) => role),
      everyone: everyoneIn(chat),
      verify_levels: VERIFY_LEVELS.map(({ text }) => text),
      verification,
      afk_channel,
      afk_timeout,
    };
  });

  routes.on('POST /api/servers/:id/everyone', ({ me, id, body }) => {
    const { chat, member } = serverFor(service, id, me, 'manage_roles');
    // All rights but `administrator` can be given to everybody.
    const keys = ALL.filter((key) => key !== 'administrator');
    const changed = db.change('chats', chat, { perms: everyoneFrom(service, chat, member, body.perms, keys) });
    // Compares the everyone rights of the earlier row with those of the changed one.
    logOnServer(service, id, 'perms', me, { details: { changed: changedInWords(everyoneIn(chat), everyoneIn(changed)) } });
    tellRights(service, changed);
  });

  /** The rights of a member on the whole server, or in the channel `topic`, 0 being the general one. */
  routes.on('GET /api/servers/:id/check', ({ me, id, query }): PermsCheck => {
    const { chat, member } = serverFor(service, id, me, 'manage_roles');
    const other = db.get('members', id, check.number(query.get('user'), 0)) ?? refuse(404, 'Этого человека здесь уже нет');
    // The query holds text, so '0' is truthy and selects the general channel; a missing or empty
    // `topic` means the whole server.
    const asked = query.get('topic') ? check.number(query.get('topic'), 0) : undefined;
    const all = new ChatRights(service, chat);
    // Visibility is tested for the asker, not for the member looked up, so askers can't query
    // channels hidden from them.
    const topic = asked !== undefined && all.sees(member, asked) ? all.topics.get(asked) : undefined;
    if (asked !== undefined && !topic) refuse(404, 'Канал не найден');
    const rights = rightsOf(service, chat, other, asked);
    return { perms: Object.fromEntries(ALL.map((key) => [key, rights.has(key)])), topic: topic ? { title: topic.title ?? 'общий' } : null };
  });
}

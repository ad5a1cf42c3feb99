/*
 * Refuses messages on a server that break the settings kept in the automod table. For each
 * 'saying' event the listener looks the settings up afresh, so a saved change works from the next
 * message, passes over exempt people, then asks faultIn about the content and isFlood about the
 * pace. A found reason makes refuse stop the message, while follow runs afterwards to silence the
 * sender and inform the moderators. The two routes show and save these settings, and settingsFrom
 * brings a form into the stored shape.
 */
import { merged } from '#common/merged';
import { folded } from '#common/messages/plaintext';
import type { Automod } from '#common/records/server';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { changedList, changedWords, flipped, logOnServer } from '../chats/audit';
import { listeners } from '../chats/members';
import { ChatRights, isAdmin, may } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import { type Site, siteOf, sitesIn } from '../community/links';
import { silence } from '../moderation/silences';
import type { UserRow } from '../people/tables';
import { serverFor } from './records';

/**
 * Stands in for a server that has saved nothing, and is the base for checking names, where words
 * alone are filled in.
 */
const OFF: Automod = {
  enabled: 0,
  links: 0,
  invites: 0,
  caps: 0,
  spam: 0,
  notify: 0,
  words: [],
  link_allow: [],
  mentions: 0,
  timeout: 0,
  exempt_roles: [],
};
const SWITCHES = ['enabled', 'links', 'invites', 'caps', 'spam', 'notify'] as const;

/** The names of the settings in the server's log. */
const WORDS = {
  enabled: flipped('автомодерация'),
  links: flipped('ссылки'),
  invites: flipped('приглашения'),
  caps: flipped('КАПС'),
  spam: flipped('спам и флуд'),
  notify: flipped('уведомления модераторам'),
  words: changedList('запрещённые слова'),
  link_allow: changedList('разрешённые сайты'),
  mentions: (most: number) => (most ? `упоминаний не больше ${most}` : 'упоминаний сколько угодно'),
  timeout: (minutes: number) => (minutes ? `запрет писать на ${minutes} мин.` : 'без запрета писать'),
  exempt_roles: 'роли-исключения',
};

/**
 * In minutes, like the timeout it limits: 10080.
 */
const WEEK = 7 * 24 * 60;
/** More than 5 messages in 5000 ms are a flood. */
const FLOOD = [5, 5000] as const;

/**
 * Takes the form's shape, in which both lists are one text. Blank entries and exact duplicates go
 * before the lists are cut to length, so they don't use up places.
 */
function settingsFrom(body: Body): Automod {
  const split = (value: unknown, at: RegExp, what: string) => [
    ...new Set(
      check
        .text(value, what, 20_000)
        .split(at)
        .map((one) => one.trim())
        .filter(Boolean),
    ),
  ];
  return {
    ...(Object.fromEntries(SWITCHES.map((key) => [key, body[key] ? 1 : 0])) as Pick<Automod, (typeof SWITCHES)[number]>),
    words: split(body.words, /\n/, 'Запрещённые слова').slice(0, 1000),
    link_allow: split(body.link_allow, /[,\s]+/, 'Разрешённые сайты').slice(0, 200),
    mentions: Math.min(check.id(body.mentions, 'Упоминания'), 100),
    timeout: Math.min(check.id(body.timeout, 'Наказание'), WEEK),
    exempt_roles: check.ids(body.exempt_roles ?? [], 'Роли', 100),
  };
}

/**
 * Undefined, the sign beyond either end of a text, counts as outside a word, so the ends of a text
 * are word borders.
 */
const inWord = (sign: string | undefined): boolean => /^[\p{L}\p{N}_-]/u.test(sign ?? '');

/** Whether a text has a forbidden word. A star at its end also finds it inside longer words. */
function isSaid(forbidden: string, said: string): boolean {
  const text = folded(said);
  const word = folded(forbidden).replace(/\*$/, '');
  const anywhere = forbidden.endsWith('*');
  // Goes on after a hit inside a longer word: for "cat" in "concat cat" the hit at 3 follows an
  // "n" and is passed over, the one at 7 stands alone and counts. With "cat*" the first hit is
  // enough.
  for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1)) {
    // Both neighbours must be word signs to be joined, so a forbidden word that begins with "!" is
    // also found right after a letter.
    const joined = (inner: string, outer: string | undefined) => inWord(inner) && inWord(outer);
    if (anywhere || !(joined(word[0], text[at - 1]) || joined(word.at(-1) as string, text[at + word.length]))) return true;
  }
  return false;
}

/** Why a text is refused, or undefined. `own` is the address of this service, to which invitations lead. */
export function faultIn(text: string, own: string, { words, links, invites, caps, mentions, link_allow }: Automod): string | undefined {
  // The checks run in a fixed order and the first fault is the one reported. A lone star is
  // skipped, since without its star it is an empty word, which isSaid would find in any text.
  if (words.some((word) => word !== '*' && isSaid(word, text))) return 'запрещённое слово';
  const found = sitesIn(text);
  // The code needs at least six letters or digits: /join/abc123 is an invitation, /join/abc12 is
  // not.
  const isInvite = ({ path }: Site) => /^\/(?:\+|invite\/|join\/)[a-z\d]{6,32}/i.test(path);
  if (invites && (found.some(isInvite) || /(?:^|\s)\+[a-z\d]{6,32}(?:\s|$)/i.test(text))) return 'приглашение';
  // Sites may be listed with or without a scheme. One is added where it is missing, so that siteOf
  // gets a full address, and entries without a host drop out.
  const allowed = link_allow.map((site) => siteOf(/:\/\//.test(site) ? site : `http://${site}`).host).filter(Boolean);
  // The dot before the name lets a.example.com pass for example.com, but not myexample.com.
  const isAllowed = ({ host }: Site) => allowed.some((site) => host === site || host.endsWith(`.${site}`));
  // Other pages of this service count as links like those of any site.
  const isOwn = (site: Site) => site.host === siteOf(own).host && isInvite(site);
  if (links && found.some((site) => !isAllowed(site) && !isOwn(site))) return 'ссылка';
  const letters = text.match(/\p{L}/gu) ?? [];
  // Short shouts pass. Of 10 letters, 7 capitals are still allowed and 8 are refused.
  if (caps && letters.length >= 10 && letters.filter((letter) => letter !== letter.toLowerCase()).length > letters.length * 0.7)
    return 'КАПС';
  // An @ counts at the start, after a space or after "(", so the one inside name@host doesn't.
  // With a limit of 3 the fourth mention is refused, and 0 turns the check off.
  if (mentions && (text.match(/(?:^|[\s(])@[\p{L}\d_]+/gu)?.length ?? 0) > mentions) return 'слишком много упоминаний';
  return undefined;
}

/** Checks the texts of members before they are sent. */
export function automod(service: Service): void {
  const { db, events, realtime, routes } = service;
  const settingsOf = (id: number): Automod => db.get('automod', id)?.settings ?? OFF;

  routes.on('GET /api/servers/:id/automod', ({ me, id }) => settingsOf(serverFor(service, id, me, 'change_info').chat.id));
  routes.on('POST /api/servers/:id/automod', ({ me, id, body }) => {
    serverFor(service, id, me, 'change_info');
    const now = settingsOf(id);
    // Puts the stored lists back into form text, so that settingsFrom can split them again. Fields
    // missing from `seen` or from the body then fall back to the stored values instead of being
    // cleared.
    const sent = { ...now, words: now.words.join('\n'), link_allow: now.link_allow.join(' ') };
    const seen = settingsFrom({ ...sent, ...check.fields(body.seen ?? {}, 'Форма') });
    const settings = merged(now, seen, settingsFrom({ ...sent, ...body }));
    db.put('automod', { chat_id: id, settings });
    logOnServer(service, id, 'automod_update', me, { details: { changed: changedWords(now, settings, WORDS) } });
  });

  // Counts messages already stored, so with 5 in the last 5 seconds the next is refused. It also
  // refuses a text equal to both of the sender's latest two within a minute; an empty text is
  // exempt from this.
  const isFlood = (chat: ChatRow, { user_id }: MemberRow, text: string): boolean => {
    const last = db.values<string>`
      SELECT text FROM messages WHERE chat_id = ${chat.id} AND sender_id = ${user_id} AND created_at > ${Date.now() - 60_000}
      ORDER BY id DESC LIMIT 2`;
    const [most, span] = FLOOD;
    const fast = db.number`
      SELECT count(*) FROM messages WHERE chat_id = ${chat.id} AND sender_id = ${user_id} AND created_at > ${Date.now() - span}`;
    return fast >= most || (!!text && last.length === 2 && last.every((one) => one === text));
  };

  // Names are checked for forbidden words alone, with the other rules off. The pace matters just
  // for new messages, so changing an old one isn't taken for a flood.
  events.on('saying', ({ chat, member, text, names = '', isNew }) => {
    const settings = chat.server ? settingsOf(chat.id) : OFF;
    if (!settings.enabled || isAdmin(service, member) || may(service, chat, member, 'administrator')) return;
    if (member.role_ids?.some((role) => settings.exempt_roles.includes(role))) return;
    const named = names && faultIn(names, service.url, { ...OFF, words: settings.words });
    const reason =
      faultIn(text, service.url, settings) ??
      (named || undefined) ??
      (isNew && settings.spam && isFlood(chat, member, text) ? 'спам' : undefined);
    if (!reason) return;
    // The refusal undoes the current transaction, so its consequences are stored in a new one.
    setImmediate(() => {
      // By the time this runs the database may have been closed.
      if (!db.closed) db.transaction(() => follow(chat, member, settings, reason, text || names));
    });
    refuse(403, `Автомодерация не пропустила сообщение: ${reason}`);
  });

  // The timeout works without `notify`, but both the log entry and the live notice need it. The
  // notice goes to listeners who may time members out themselves.
  const follow = (chat: ChatRow, { user_id }: MemberRow, { notify, timeout }: Automod, reason: string, text: string) => {
    const { name } = db.get('users', user_id) as UserRow;
    if (timeout) silence(service, chat.id, user_id, timeout, 'Автомодерация');
    if (!notify) return;
    logOnServer(service, chat.id, 'automod', null, { target_id: user_id, details: { reason, text: text.slice(0, 200) } });
    const rights = new ChatRights(service, chat);
    const keepers = listeners(service, chat.id).filter((reader) => rights.of(db.get('members', chat.id, reader)).has('timeout_members'));
    realtime.send(keepers, 'automod', { chat_id: chat.id, user: name, reason });
  };
}

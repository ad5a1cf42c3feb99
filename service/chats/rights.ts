import { kindName } from '#common/chats/kindname';
import { ADMIN_RIGHTS, type AdminRight, GROUP_RIGHTS, RIGHTS, type Right, rightsWith, SERVER_RIGHTS } from '#common/chats/rights';
import { quoted } from '#common/format';
import type { Overwrite, Overwrites } from '#common/records/server';
import type { Chat, RightMap } from '#common/types';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import type { ChatRow, MemberRow, RoleRow, TopicFields, TopicRow } from './tables';

/**
 * All decisions about what somebody sees and may do in a chat, topic or channel. `need` refuses, `may` returns a boolean, and
 * `ChatRights` answers for many members at once.
 */

const READING: Right[] = ['view_channel', 'read_history'];
const WRITING = rightsWith(({ admins }) => admins === 'writers');
/** Rights that silenced members and unproven newcomers lose: whatever others would read or hear. */
const HELD_BACK = new Set(rightsWith(({ heard }) => !!heard));

const NONE: ReadonlySet<Right> = new Set();
/** What people outside a public chat may do. */
const STRANGER = new Set(READING);
const PRIVATE = new Set<Right>([...READING, ...WRITING, 'add_reactions', 'pin_messages', 'change_info', 'start_calls']);
const OWNER = new Set(rightsWith(() => true));
const ADMINISTRATOR = new Set([...OWNER].filter((right) => right !== 'add_admins'));
const EVERY_ADMIN = rightsWith(({ admins }) => admins === 'all');
const BROUGHT = (Object.keys(ADMIN_RIGHTS) as AdminRight[]).map((key) => [key, rightsWith(({ admins }) => admins === key)] as const);
/** Rights that groups never decide: whoever may write there may use them. */
const GROUP_ALWAYS = rightsWith(({ group }) => group === 'always');

/** The rights of a new administrator, unless others are chosen. */
export const ADMIN_DEFAULTS = Object.fromEntries(Object.entries(ADMIN_RIGHTS).map(([key, { usual }]) => [key, usual])) as Record<
  AdminRight,
  0 | 1
>;

/** Which rights the members of a group or server have without a rank or role. */
export function everyoneIn({ server, perms }: ChatRow): RightMap {
  const keys = server ? SERVER_RIGHTS.flatMap(([, all]) => all) : GROUP_RIGHTS;
  return { ...Object.fromEntries(keys.map((key) => [key, RIGHTS[key][server ? 'server' : 'group'] ? 1 : 0])), ...perms };
}

const apply = (held: Set<Right>, { allow, deny }: Overwrite): void => {
  for (const right of deny) held.delete(right as Right);
  for (const right of allow) held.add(right as Right);
};

/** What newcomers to a server need before they can write, by level. `minutes` count from joining. */
export const VERIFY_LEVELS: { text: string; mail?: boolean; minutes?: number; phone?: boolean }[] = [
  { text: 'Писать может кто угодно' },
  { text: 'Нужна подтверждённая почта', mail: true },
  { text: 'Подтверждённая почта и 5 минут на сервере', mail: true, minutes: 5 },
  { text: 'Подтверждённая почта и 10 минут на сервере', mail: true, minutes: 10 },
  { text: 'Нужен подтверждённый номер телефона', phone: true },
];

/** The membership of a bot's owner in the same chat. */
const ownerOf = ({ db }: Service, { chat_id, user_id }: MemberRow): MemberRow | undefined =>
  db.get('members', chat_id, db.get('users', user_id)?.owner_id);

/** Whether a member is an owner or administrator. A bot that its owner has promoted is one only as long as the owner is. */
export const isAdmin = (service: Service, member: MemberRow | undefined): boolean =>
  !!member && member.role !== 'member' && (!member.by_owner || isAdmin(service, ownerOf(service, member)));

/** A topic with the fields that rights depend on. The general topic has the id 0 and no row. */
export type Topic = TopicFields & { id: number };

/** The topic of a message, as the functions here take it. */
export const topicOf = ({ forum }: ChatRow, { topic_id }: { topic_id?: number | null }): number | undefined =>
  forum === undefined ? undefined : (topic_id ?? 0);

/** The general topic has a title only if somebody has changed it. */
export const topicName = ({ server }: ChatRow, { title }: TopicFields): string => title ?? (server ? 'общий' : 'Общее');

/** Rights in one chat. Roles and topics are read once, so checking thousands of members is cheap. */
export class ChatRights {
  private knownRoles?: Map<number, RoleRow>;
  private knownTopics?: Map<number, Topic>;

  constructor(
    private service: Service,
    readonly chat: ChatRow,
  ) {}

  /** The roles by id, the most senior first. */
  get roles(): Map<number, RoleRow> {
    this.knownRoles ??= new Map(
      this.chat.type === 'group' || this.chat.type === 'channel'
        ? this.service.db.all<RoleRow>`SELECT * FROM roles WHERE chat_id = ${this.chat.id} ORDER BY position, id`.map((role) => [
            role.id,
            role,
          ])
        : [],
    );
    return this.knownRoles;
  }

  /** All topics by id, in their order. The general one comes first unless it was moved. */
  get topics(): Map<number, Topic> {
    if (!this.knownTopics) {
      const { chat, service } = this;
      const rows =
        chat.forum === undefined ? [] : service.db.all<TopicRow>`SELECT * FROM topics WHERE chat_id = ${chat.id} ORDER BY position, id`;
      const all: Topic[] = [{ position: 0, ...chat.general, id: 0 }, ...rows];
      all.sort((a, b) => (a.position ?? 0) - (b.position ?? 0));
      this.knownTopics = new Map(all.map((topic) => [topic.id, topic]));
    }
    return this.knownTopics;
  }

  rolesOf = (member: MemberRow | undefined): RoleRow[] =>
    member?.role_ids?.length ? [...this.roles.values()].filter(({ id }) => member.role_ids?.includes(id)) : [];

  /** The exceptions for a topic: its own, or else those of its category. */
  overwritesOf = ({ overwrites, category }: Topic): Overwrites | undefined =>
    overwrites ?? this.chat.categories?.find(({ name }) => name === category)?.overwrites;

  hasOverwrites = (): boolean => [...this.topics.values()].some((topic) => !!this.overwritesOf(topic));

  /** Whether somebody still has to accept the rules before anything else. */
  mustAccept(member: MemberRow | undefined): boolean {
    const { rules } = this.chat;
    return !!rules?.enabled && rules.require && !isAdmin(this.service, member) && (!member || !!member.newcomer);
  }

  /** The rights in the whole chat, or in one topic. */
  of(member: MemberRow | undefined, topicId?: number): ReadonlySet<Right> {
    const topic = topicId === undefined ? undefined : this.topics.get(topicId);
    return topicId && !topic ? NONE : this.within(member, topic);
  }

  /** Whether a member sees channels without exceptions of their own in this category. */
  seesCategory = (member: MemberRow, category: string): boolean => this.within(member, { id: -1, category }).has('view_channel');

  private within(member: MemberRow | undefined, topic?: Topic): ReadonlySet<Right> {
    const held = this.given(member, topic);
    if (!member?.by_owner) return held;
    // A bot can never do more than its owner: otherwise they could stay administrator through their bot.
    const owner = this.given(ownerOf(this.service, member), topic);
    return new Set([...held].filter((right) => owner.has(right)));
  }

  private given(member: MemberRow | undefined, topic?: Topic): ReadonlySet<Right> {
    const { chat } = this;
    if (chat.pair) return member ? PRIVATE : NONE;
    if (!member && (!chat.is_public || chat.sub_price)) return NONE;
    if (member?.role === 'owner') return OWNER;
    if (this.mustAccept(member)) return NONE;

    const admin = member?.role === 'admin';
    // On a server, seeing and reading channels are rights like the others.
    const held = new Set<Right>(chat.server ? [] : READING);
    if (chat.type === 'channel') held.add('add_reactions');
    else for (const [right, allowed] of Object.entries(everyoneIn(chat))) if (allowed) held.add(right as Right);
    if (chat.type === 'group' && !chat.server) {
      for (const right of GROUP_ALWAYS) held.add(right);
    }
    const roles = this.rolesOf(member);
    for (const { perms } of roles) for (const [right, allowed] of Object.entries(perms)) if (allowed) held.add(right as Right);
    if (held.has('administrator')) return ADMINISTRATOR;
    if (admin) {
      for (const right of EVERY_ADMIN) held.add(right);
      const given: RightMap = member.rights ?? ADMIN_DEFAULTS;
      for (const [key, rights] of BROUGHT) if (given[key]) for (const right of rights) held.add(right);
      if (chat.type === 'group' || held.has('post_messages')) for (const right of WRITING) held.add(right);
      return held;
    }

    const set = topic && this.overwritesOf(topic);
    if (set) {
      apply(held, set.everyone);
      const own = roles.flatMap(({ id }) => set.roles[id] ?? []);
      apply(held, { deny: own.flatMap(({ deny }) => deny), allow: own.flatMap(({ allow }) => allow) });
      if (member && set.users[member.user_id]) apply(held, set.users[member.user_id]);
    }
    if (!held.has('view_channel')) return NONE;
    if (!member) return held.has('read_history') ? STRANGER : NONE;
    if ((topic?.closed || topic?.kind === 'announce') && !held.has('manage_channels')) for (const right of WRITING) held.delete(right);
    if (!held.has('send_messages')) for (const right of WRITING) held.delete(right);
    // In groups, voice messages need the right to send media.
    if (!chat.server && !held.has('send_media')) held.delete('send_voice');
    return held;
  }

  sees = (member: MemberRow | undefined, topicId: number): boolean => this.of(member, topicId).has('view_channel');

  /** Topics that a member can't read in full: `hidden` ones, and `recent` ones, where they see only messages since they came. */
  closedTo(member: MemberRow | undefined): { hidden: number[]; recent: number[] } {
    const closed = { hidden: [] as number[], recent: [] as number[] };
    if (this.chat.forum === undefined || member?.role === 'owner') return closed;
    for (const id of this.topics.keys()) {
      const rights = this.of(member, id);
      if (!rights.has('view_channel')) closed.hidden.push(id);
      else if (!rights.has('read_history')) closed.recent.push(id);
    }
    return closed;
  }

  /** Rights that another rank would add, anywhere in the chat. */
  gained(member: MemberRow, rank: Partial<MemberRow>): Set<Right> {
    const gained = [undefined, ...this.topics.values()].flatMap((topic) => {
      const before = this.given(member, topic);
      return [...this.given({ ...member, ...rank }, topic)].filter((right) => !before.has(right));
    });
    return new Set(gained);
  }

  /** A member's seniority, 0 for the owner: administrators follow, then the roles. */
  rank(member: MemberRow | undefined): number {
    // Such a bot stands no higher than its owner: whoever may remove one may remove the other.
    if (member?.by_owner) return Math.max(this.rank({ ...member, by_owner: false }), this.rank(ownerOf(this.service, member)));
    if (member?.role === 'owner') return 0;
    if (member?.role === 'admin') return 1;
    const [first] = this.rolesOf(member);
    return first ? first.position + 1 : Number.POSITIVE_INFINITY;
  }
}

/** Why a newcomer to a server can't write yet. `until` is set when they only have to wait. */
function unproven({ db }: Service, chat: ChatRow, { user_id, role_ids, joined_at = 0 }: MemberRow): Chat['cant_write'] {
  const { mail, phone, minutes = 0 } = VERIFY_LEVELS[(chat.server && chat.verification) || 0];
  if (role_ids?.length) return null;
  if (mail && !db.get('users', user_id)?.email) return { why: 'Чтобы писать на этом сервере, подтвердите почту' };
  if (phone && !db.get('phones', user_id)) return { why: 'Чтобы писать на этом сервере, подтвердите номер телефона' };
  const until = joined_at + minutes * 60_000;
  const wait = Math.ceil((until - Date.now()) / 60_000);
  return minutes && wait > 0 ? { why: `Можно будет писать через ${wait} мин`, until } : null;
}

/** Why a member with the right to write can't do it: silenced, or not proven yet. */
export function heldBack(service: Service, chat: ChatRow, member: MemberRow): string | undefined {
  const { db } = service;
  const { user_id } = member;
  if (chat.pair || isAdmin(service, member)) return undefined;
  const isSilenced = (id?: number) => chat.type === 'group' && (db.get('silences', chat.id, id)?.until ?? 0) > Date.now();
  // A bot is silenced along with its owner.
  if (isSilenced(user_id) || isSilenced(db.get('users', user_id)?.owner_id))
    return `Администраторы запретили вам писать ${kindName(chat).here}`;
  return unproven(service, chat, member)?.why;
}

/** Why a member can't write anywhere in a group. Being silenced isn't part of this. */
export function cantWrite(service: Service, chat: ChatRow, member: MemberRow): Chat['cant_write'] {
  if (chat.type !== 'group' || isAdmin(service, member)) return null;
  if (chat.server) return unproven(service, chat, member);
  return new ChatRights(service, chat).of(member).has('send_messages') ? null : { why: NO_WRITING };
}

/** The rights that somebody has at the moment, in a chat or one topic. */
export function rightsOf(service: Service, chat: ChatRow, member: MemberRow | undefined, topicId?: number): ReadonlySet<Right> {
  const rights = new ChatRights(service, chat).of(member, topicId);
  if (!member || !heldBack(service, chat, member)) return rights;
  return new Set([...rights].filter((right) => !HELD_BACK.has(right)));
}

export const may = (service: Service, chat: ChatRow, member: MemberRow | undefined, right: Right, topicId?: number): boolean =>
  rightsOf(service, chat, member, topicId).has(right);

const NO_WRITING = 'Писать здесь могут только администраторы';
const WORDS: Partial<Record<Right, string>> = {
  send_messages: NO_WRITING,
  send_media: 'Здесь нельзя отправлять фото, видео и файлы',
  send_links: 'Здесь нельзя отправлять ссылки',
  send_voice: 'Здесь нельзя отправлять голосовые сообщения',
  use_stickers: 'Здесь нельзя отправлять стикеры и GIF',
  create_polls: 'Здесь нельзя создавать опросы',
  add_reactions: 'Здесь нельзя ставить реакции',
  pin_messages: 'Закреплять сообщения могут только администраторы',
  connect: 'У вас нет доступа к этому голосовому каналу',
  start_calls: 'Звонки здесь начинают администраторы',
};

/** Refuses those without a right, with `words` if given. */
export function need(service: Service, chat: ChatRow, member: MemberRow, right: Right, words?: string, topicId?: number): void {
  const rights = new ChatRights(service, chat);
  if (topicId !== undefined && !rights.sees(member, topicId)) {
    if (rights.mustAccept(member)) refuse(403, 'Сначала примите правила сервера');
    refuse(404, chat.server ? 'Канал не найден' : 'Тема не найдена');
  }
  const why = HELD_BACK.has(right) && heldBack(service, chat, member);
  if (why) refuse(403, why);
  if (rights.of(member, topicId).has(right)) return;
  if (rights.mustAccept(member)) refuse(403, 'Сначала примите правила сервера');
  // "Only administrators can …" would make no sense to an administrator.
  if (isAdmin(service, member)) refuse(403, 'У вас как администратора нет этого права');
  refuse(403, words ?? WORDS[right] ?? 'На это у вас здесь нет прав');
}

/** Nobody can give or take a right that they don't have. `changed` are the rights to be given or taken. */
export function needOwn(own: ReadonlySet<Right>, changed: Iterable<string>): void {
  for (const right of changed)
    if (!own.has(right as Right))
      refuse(403, `Нельзя выдать или забрать право, которого нет у вас: ${quoted(RIGHTS[right as Right].label)}`);
}

/** Refuses to act on members of the same or a higher rank. */
export function needAbove(service: Service, chat: ChatRow, member: MemberRow, other: MemberRow): void {
  const rights = new ChatRights(service, chat);
  if (rights.rank(member) < rights.rank(other)) return;
  if (other.role === 'owner') refuse(403, 'С владельцем так нельзя');
  refuse(403, isAdmin(service, other) ? 'С администраторами так может только владелец' : 'Этот участник стоит не ниже вас');
}

/** A member's rights as those of an administrator, whether they come from a rank or a role. Null without any. */
export function adminRightsOf(service: Service, chat: ChatRow, member: MemberRow | undefined): Record<AdminRight, 0 | 1> | null {
  if (!member || chat.pair) return null;
  const rights = new ChatRights(service, chat).of(member);
  const all = BROUGHT.map(([key, brought]): [string, 0 | 1] => [key, brought.every((right) => rights.has(right)) ? 1 : 0]);
  return isAdmin(service, member) || all.some(([, allowed]) => allowed) ? (Object.fromEntries(all) as Record<AdminRight, 0 | 1>) : null;
}

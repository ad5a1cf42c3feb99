/*
 * Describes the shape of the service's answers about servers, for requests to pass along as their
 * check. Each description names the fields with their checks, then the fields that must be
 * present, then the values that stand in for absent ones. Small descriptions are nested in larger
 * ones, so they have to be defined first: roles and channels before a server, members before
 * groups. Code that draws the answers can then read the filled fields without testing for them.
 */
import type {
  AuditEntry,
  MemberGroup,
  ServerChannel,
  ServerData,
  ServerEmoji,
  ServerEmojiSet,
  ServerEvent,
  ServerEvents,
  ServerMember,
  ServerMembers,
} from '#common/records/server';
import type { Role } from '#common/types';
import { all, checkCall, checkChat, checkMessage, checkUser, number, object, PERSON, record, text, time, word } from '#core/records';

/** Checks for the service's answers about servers. */

export const checkRole = record<Role>({ id: number, name: text, color: text, icon: text, position: number }, ['id'], { name: '' });

/**
 * Just the id is required. The overwrites are checked no deeper than being an object.
 */
const channel = record<ServerChannel>(
  {
    id: number,
    title: text,
    about: text,
    icon: text,
    kind: word,
    category: text,
    position: number,
    slowmode: number,
    user_limit: number,
    last_message: checkMessage,
    overwrites: object,
    voice: checkCall,
    voice_status: text,
  },
  ['id'],
  { title: '', category: null, position: 0, overwrites: null },
);

/**
 * A server can't be shown without its chat and channels; the rest falls back to empty lists, zeros
 * and an unlisted catalogue entry.
 */
export const serverData = record<ServerData>(
  {
    chat: checkChat,
    categories: all(text),
    channels: all(channel),
    roles: all(checkRole),
    category_overwrites: object,
    online: number,
    members_count: number,
    events: object,
    rules: object,
    catalog: object,
  },
  ['chat', 'channels'],
  {
    categories: [],
    roles: [],
    category_overwrites: {},
    online: 0,
    members_count: 0,
    events: { count: 0, live: null },
    catalog: { listed: false },
  },
);

/**
 * An event needs its start as well as its id. Its channel is optional, but one that is given must
 * have an id.
 */
const event = record<ServerEvent>(
  {
    id: number,
    title: text,
    description: text,
    starts_at: time,
    ends_at: time,
    cover: text,
    place: text,
    interested: number,
    channel: record<NonNullable<ServerEvent['channel']>>({ id: number, kind: word, title: text }, ['id'], { title: '' }),
  },
  ['id', 'starts_at'],
  { title: '', description: '', place: '', interested: 0 },
);
export const serverEvents = record<ServerEvents>({ events: all(event) }, ['events']);

/**
 * Extends the common fields of a person. The empty list for roles matters: the member menu calls
 * includes and reads length on it directly.
 */
const member = record<ServerMember>(
  { ...(PERSON as object), real_name: text, role_color: text, role_icon: text, title: text, roles: all(number) },
  ['id'],
  { name: '', roles: [] },
);
/**
 * The members are required, as the list counts them for the heading and draws a row for each.
 */
const group = record<MemberGroup>({ title: text, color: text, icon: text, members: all(member) }, ['members'], { title: '' });
export const serverMembers = record<ServerMembers>({ groups: all(group), roles: all(checkRole) }, ['groups'], { roles: [] });

const named = record<{ id: number; name: string }>({ id: number, name: text }, ['id'], { name: '' });
/**
 * No field is required here, so an entry can carry just the details that fit its action.
 */
const details = record<AuditEntry['details']>({
  reason: text,
  text,
  minutes: number,
  roles: all(text),
  count: number,
  nick: text,
  seconds: number,
  changed: all(text),
});
/**
 * In the shorthand fields, text is the check for strings under its own name, and details is the
 * description above.
 */
const entry = record<AuditEntry>(
  { id: number, action: text, text, actor: checkUser, target_user: named, target: text, details, created_at: time },
  ['id', 'action'],
  { text: '', details: {}, created_at: 0 },
);
export const auditEntries = record<{ items: AuditEntry[] }>({ items: all(entry) }, ['items']);

const emoji = record<ServerEmoji>({ id: number, name: text, url: text, kind: text, preview: text }, ['id', 'url'], { name: '' });
/**
 * Without a max the limit reads as 0, while a missing list of items isn't filled in.
 */
export const serverEmoji = record<ServerEmojiSet>({ items: all(emoji), max: number }, ['items'], { max: 0 });

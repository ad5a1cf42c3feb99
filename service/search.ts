/*
 * Answers searches for people, public chats, messages and hashtags, and finds who holds a name.
 * Each request scans the rows in memory and compares in lower case. Message search and hashtags
 * both draw on `own`, which limits them to what the person can read in their own chats.
 */
import type { FoundMessage, TagCount } from '../www/app/core/types';
import type { ChatRow, MessageRow, UserRow } from './data';
import { refuse } from './http';
import { chatFor, isVisible, messageOf, userFor } from './records';
import type { Service } from './service';

const MOST = 50;
/**
 * A tag starts the text or follows a space or '(', so 'a#b' has none. It takes 2 to 64 letters,
 * digits or underscores; a longer word is cut at 64. `matchAll` needs the `g` flag.
 */
const TAG = /(?:^|[\s(])#([\p{L}\p{N}_]{2,64})/gu;

const asked = (query: URLSearchParams): string => (query.get('q') ?? '').trim().toLowerCase();
const nameOf = (text: string): string => text.replace(/^@/, '');

export function search(service: Service): void {
  const { data, routes } = service;

  routes.on('GET /api/users/search', ({ me, query }) => {
    const q = nameOf(asked(query));
    // Without this, an empty query would match everyone, as any name includes an empty string.
    if (!q) return [];
    const match = (user: UserRow) => user.name.toLowerCase().includes(q) || user.username.toLowerCase().includes(q);
    const begins = (user: UserRow) => user.name.toLowerCase().startsWith(q) || user.username.toLowerCase().startsWith(q);
    return [...data.users.values()]
      .filter((user) => user.id !== me.id && !data.blocked(user.id, me.id) && match(user))
      .sort((a, b) => Number(begins(b)) - Number(begins(a)))
      .slice(0, MOST)
      .map((user) => userFor(service, user, me.id));
  });

  routes.on('GET /api/chats/search', ({ me, query }) => {
    // An empty query is let through here and lists the public chats with the most members.
    const q = nameOf(asked(query));
    return [...data.chats.values()]
      .filter((chat) => chat.is_public && (chat.title.toLowerCase().includes(q) || chat.username?.toLowerCase().includes(q)))
      .map((chat) => chatFor(service, chat, me.id))
      .sort((a, b) => (b.members_count ?? 0) - (a.members_count ?? 0))
      .slice(0, MOST);
  });

  /** What the person can read in their own chats, the newest first. */
  function* own(me: UserRow): Generator<MessageRow> {
    const chats = [...data.chatsOf(me.id)].map((id) => ({ member: data.member(id, me.id), list: data.messagesOf(id) }));
    const all = chats.flatMap(({ member, list }) => list.filter((message) => message.text && isVisible(message, member)));
    // Lists from several chats are joined, so they must be sorted again by id. The whole list is
    // built before the first message is given out; stopping early saves just the work on records.
    yield* all.sort((a, b) => b.id - a.id);
  }

  routes.on('GET /api/search/messages', ({ me, query }): FoundMessage[] => {
    const q = asked(query);
    const found: FoundMessage[] = [];
    // A single character finds nothing.
    if (q.length < 2) return found;
    for (const message of own(me)) {
      if (message.type === 'system' || !message.text?.toLowerCase().includes(q)) continue;
      const { id, type, title, saved, peer, avatar, color } = chatFor(service, data.chats.get(message.chat_id) as ChatRow, me.id);
      found.push({ ...messageOf(service, message), chat: { id, type, title, saved, peer, avatar, color } });
      // `own` gives the newest first, so the matches left out are the oldest.
      if (found.length === MOST) break;
    }
    return found;
  });

  // Counts each use, so a tag written twice in one message counts twice. With no `start`, every
  // tag fits.
  const tags = (me: UserRow, start = ''): TagCount[] => {
    const counts = new Map<string, number>();
    for (const { text = '' } of own(me)) {
      if (!text.includes('#')) continue;
      for (const [, word] of text.matchAll(TAG)) {
        const tag = word.toLowerCase();
        // A tag needs at least one letter: '#2024' isn't counted, '#2024год' is.
        if (tag.startsWith(start) && /\p{L}/u.test(tag)) counts.set(tag, (counts.get(tag) ?? 0) + 1);
      }
    }
    const list = [...counts].map(([tag, count]) => ({ tag, count }));
    return list.sort((a, b) => b.count - a.count).slice(0, 20);
  };
  routes.on('GET /api/hashtags/top', ({ me }) => tags(me));
  routes.on('GET /api/hashtags/suggest', ({ me, query }) => tags(me, asked(query).replace(/^#/, '')));

  routes.on('GET /api/resolve/:name', ({ me, name }) => {
    // Users are looked up first, so a chat is found just when no user has the name.
    const user = data.userByName(name);
    if (user) return { kind: 'user', user: userFor(service, user, me.id) };
    const chat = data.named(name) as ChatRow | undefined;
    return chat ? { kind: 'chat', chat: chatFor(service, chat, me.id, true) } : refuse(404, `Имени @${nameOf(name)} никто не занял`);
  });
}

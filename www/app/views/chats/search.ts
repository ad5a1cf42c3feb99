import { plural } from '#common/format';
import { folded, isSearched } from '#common/messages/plaintext';
import type { Chat, FoundMessage, User } from '#common/types';
import { foundInChats, foundWords, joinNews, keepCovered, lockedToo, mayBeFound, openFound } from '#components/found';
import * as answers from '#core/answers';
import * as more from '#core/answers-more';
import { api } from '#core/api';
import { debounce, latest } from '#core/async';
import { bus } from '#core/bus';
import { sortedChats } from '#core/chats/order';
import { untilAnswered } from '#core/net/untilanswered';
import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { onBackGesture } from '#kit/backgesture';
import { $, fill, type Html, h, html } from '#kit/html';
import { LongList } from '#kit/longlist';
import { vb } from '#kit/names';
import { handleBack } from '#kit/pages';
import { userItem } from '#kit/people';
import { say } from '#kit/say';
import { emptyState, fault } from '#kit/states';
import { longPress } from '#kit/touch';
import { openChat, searchHashtags } from '#screens';
import { openMenu } from './list';
import { openPrivate } from './private';
import { chatRow } from './row';

function matches(chat: Chat, query: string): boolean {
  const name = chat.username || chat.peer?.username || '';
  return folded(chat.title).includes(query) || folded(name).includes(query);
}

const publicRow = (chat: Chat): Html => html`
  <button class="item" data-id="${chat.id}">
    ${avatar(chat, 48)}
    <span class="grow">
      <span class="title-line"><span class="name">${chat.title}</span>${vb(chat)}</span>
      <small>${chat.username && `@${chat.username} · `}${chat.members_count ?? 0} ${chat.type === 'channel' ? 'подписч.' : 'участн.'}</small>
    </span>
  </button>`;

interface Section<T> {
  title: string;
  items: T[];
  row(item: T): Html;
  open(item: T): unknown;
  /** Says how many there are. */
  counted?: boolean;
}

/** The search field of the tab: the user's chats at once, then what the service finds. */
export function bindSearch(tab: HTMLElement): void {
  const input = $<HTMLInputElement>('.search input', tab)!;
  const all = $('.chats-all', tab)!;
  const results = $('.chats-found', tab)!;
  const begin = latest();

  /** Lasts as long as the results show. */
  let showing: AbortController | null = null;
  /** Lasts until the next words are looked for. */
  let search = new AbortController();
  let ownChats: LongList<Chat> | null = null;

  const show = (found: boolean) => {
    all.hidden = found;
    results.hidden = !found;
    if (found === !!showing) return;
    tab.scrollTop = 0;
    showing?.abort();
    showing = found ? new AbortController() : null;
    if (showing) onBackGesture(handleBack, showing.signal);
    else {
      search.abort();
      results.replaceChildren();
    }
  };

  const run = async () => {
    const current = begin();
    const query = input.value.trim();
    if (!query) return;
    show(true);
    search.abort();
    search = new AbortController();
    const { signal } = search;
    const tag = /^#([\p{L}\d_]{0,64})$/u.exec(query)?.[1];
    if (tag !== undefined) return searchHashtags(results, tag, signal);
    const waits = h(html`<div class="found-waits"><span class="spin"></span></div>`);
    results.replaceChildren(waits);
    const add = <T extends { id: number | null }>({ title, items, row, open, counted }: Section<T>) => {
      if (!items.length) return null;
      const el = h(html`<section><h2 class="section">${title}${counted && html`<span>${items.length}</span>`}</h2><div></div></section>`);
      if (waits.isConnected) waits.before(el);
      else {
        $('.empty', results)?.remove();
        results.append(el);
      }
      const list = new LongList<T>(el.lastElementChild as HTMLElement, { key: ({ id }) => id ?? 0, row, acts: { open }, signal });
      list.show(items);
      return list;
    };

    const own = sortedChats().filter((chat) => matches(chat, folded(query).replace(/^@/, '')));
    ownChats = add({ title: 'Чаты', items: own, row: ({ id }) => chatRow(state.chats.get(id)!), open: ({ id }) => openChat(id) });

    const q = encodeURIComponent(query);
    // What is known on the device is worth more than a fault: the rest follows when there is a connection.
    const lasting = <T>(ask: () => Promise<T>) => (own.length ? untilAnswered(ask, signal) : ask());
    const ask = () => api.get(`/api/search/messages?q=${q}${lockedToo()}`, { as: more.foundMessages, signal });
    // Protected chats may have been shut since the question.
    const open = (found: FoundMessage[]) => found.filter((message) => mayBeFound(message.chat_id));
    const texts = isSearched(query) ? lasting(ask).catch(() => []) : [];
    let strange: Chat[];
    let people: User[];
    try {
      const [users, chats] = await Promise.all([
        lasting(() => api.get(`/api/users/search?q=${q}`, { as: answers.people, signal })),
        lasting(() => api.get(`/api/chats/search?q=${q}`, { as: answers.chats, signal })),
      ]);
      if (!current()) return;
      strange = chats.filter((chat) => !own.some((other) => other.id === chat.id) && !state.chats.get(chat.id)?.hidden);
      people = users.filter((user) => !own.some((chat) => chat.peer?.id === user.id));
      add({ title: 'Каналы и группы', items: strange, row: publicRow, open: (chat) => openChat(chat.id, chat) });
      const personRow = (user: User) => userItem(user, { sub: user.username ? `@${user.username}` : '' });
      add({ title: 'Люди и боты', items: people, row: personRow, open: ({ id }) => openPrivate(id) });
    } catch (error) {
      if (!current()) return;
      return own.length ? waits.remove() : waits.replaceWith(h(fault(error)));
    }

    const messages = open(await texts);
    if (!current()) return;
    let listed: LongList<FoundMessage> | null = null;
    const count = (left: number) => {
      const section = listed!.root.closest('section')!;
      if (left) $('.section span', section)!.textContent = String(left);
      else section.remove();
    };
    const list = (messages: FoundMessage[]) => {
      if (listed?.root.isConnected) {
        listed.show(messages);
        return count(messages.length);
      }
      listed = add({
        title: 'Сообщения',
        items: messages,
        row: (message) => foundInChats(message, foundWords(message, query)),
        open: openFound,
        counted: true,
      });
      if (listed) keepCovered(listed, signal, count);
    };
    list(messages);
    const look = async () => {
      const now = await ask().catch(() => null);
      if (now && current()) list(open(now));
    };
    if (isSearched(query)) joinNews(() => query, look, signal);
    waits.remove();
    const found = [
      own.length + strange.length && plural(own.length + strange.length, 'чат', 'чата', 'чатов'),
      people.length && plural(people.length, 'человек', 'человека', 'человек'),
      messages.length && plural(messages.length, 'сообщение', 'сообщения', 'сообщений'),
    ].filter(Boolean);
    say(found.join(', ') || 'Никого не найдено');
    if (!results.childElementCount) fill(results, emptyState('search', 'Ничего не найдено', 'Попробуйте другой запрос'));
  };

  const soon = debounce(220, () => void run());
  const typed = () => {
    // An answer to the earlier words may still come, and doesn't fit these.
    begin();
    if (input.value.trim()) return soon();
    soon.cancel();
    show(false);
  };
  input.oninput = typed;
  const leave = () => {
    if (!input.value) return false;
    input.value = '';
    typed();
    return true;
  };
  tab.__onBack = leave;
  input.onkeydown = (event) => {
    if (event.isComposing) return;
    if (event.key === 'Escape' && leave()) event.preventDefault();
    if (event.key !== 'Enter') return;
    // The on-screen keyboard would cover what was found.
    if (matchMedia('(pointer: coarse)').matches) return input.blur();
    // Whoever types on goes straight to the first of what was found.
    soon.now();
    $('button[data-id]', results)?.click();
  };

  // Who comes back from a found chat has read it, or left it.
  const follow = (id: number | undefined) => {
    if (!showing || !ownChats) return;
    const still = ownChats.items.filter((chat) => state.chats.has(chat.id));
    if (still.length) ownChats.show(still, id === undefined ? undefined : new Set([id]));
    else ownChats.root.closest('section')?.remove();
  };
  bus.on('chats', follow);
  bus.on('typing', follow);

  results.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-act="again"]')) void run();
  });
  // The user may have typed before this module was there.
  if (input.value) typed();
  longPress(
    results,
    (_event, row) => {
      const chat = state.chats.get(Number(row.dataset.id));
      if (chat) void openMenu(chat);
    },
    { match: '.chat-item' },
  );
}

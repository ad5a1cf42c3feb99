/*
 * Fills the search results for one query in stages. The constructor lists matching chats from
 * memory at once, then `ask` loads people, public chats and messages, and each kind that has
 * results becomes a section with its own `LongList`. The requests run side by side, but the
 * sections keep their order, because people and chats are added before the messages are awaited.
 * After the waiting, `isOver` is checked so that a late answer doesn't change the page. Later news
 * runs only the message search again.
 */
import { plural } from '#common/format';
import { folded, isSearched } from '#common/messages/plaintext';
import type { Chat, FoundMessage } from '#common/types';
import { foundInChats, foundWords, joinNews, keepCovered, lockedToo, mayBeFound, openFound } from '#components/found';
import * as answers from '#core/answers';
import * as more from '#core/answers-more';
import { api } from '#core/api';
import { sortedChats } from '#core/chats/order';
import { untilAnswered } from '#core/net/untilanswered';
import { state } from '#core/state';
import { announce } from '#kit/announce';
import { avatar } from '#kit/avatar';
import { $, fill, type Html, h, html } from '#kit/html';
import { LongList } from '#kit/longlist';
import { vb } from '#kit/names';
import { userItem } from '#kit/people';
import { emptyState, fault } from '#kit/states';
import { openChat } from '#screens';
import { openPrivate } from './private';
import { chatRow } from './row';

function matches(chat: Chat, query: string): boolean {
  // `||` passes over an empty username too, so a private chat is found by the username of its
  // peer. Only the chat's side is folded in this function: `query` must arrive folded.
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
  /** Whether the heading shows the number of results. */
  counted?: boolean;
}

/** The results for one query: the user's own chats at once, then everything that the service finds. Ends with the signal. */
export class Finding {
  readonly ownChats: LongList<Chat> | null;
  /** The user has typed on. These results can still be pressed, but answers that arrive now are dropped. */
  isOld = false;
  private readonly own: Chat[];
  /**
   * The spinner also marks the place for new sections: `add` puts them before it, so it stays last
   * until `ask` takes it away.
   */
  private readonly waits = h(html`<div class="found-waits"><span class="spin"></span></div>`);
  private messages: LongList<FoundMessage> | null = null;

  constructor(
    private readonly results: HTMLElement,
    private readonly query: string,
    private readonly signal: AbortSignal,
  ) {
    results.replaceChildren(this.waits);
    this.own = sortedChats().filter((chat) => matches(chat, folded(query).replace(/^@/, '')));
    // Looks the chat up at each drawing, so a row shows what `state.chats` holds then and not what
    // it held when the search began.
    const row = ({ id }: Chat) => chatRow(state.chats.get(id)!);
    this.ownChats = this.add({ title: 'Чаты', items: this.own, row, open: ({ id }) => openChat(id) });
    void this.ask();
  }

  private get isOver(): boolean {
    return this.isOld || this.signal.aborted;
  }

  private add<T extends { id: number | null }>({ title, items, row, open, counted }: Section<T>): LongList<T> | null {
    // No results means no section and no heading, so callers have to expect null.
    if (!items.length) return null;
    const section = h(
      html`<section><h2 class="section">${title}${counted && html`<span>${items.length}</span>`}</h2><div></div></section>`,
    );
    if (this.waits.isConnected) this.waits.before(section);
    else {
      // With the spinner gone, the section comes from `look`, for instance when the first matching
      // message arrives. A note that nothing was found would then be wrong and goes first.
      $('.empty', this.results)?.remove();
      this.results.append(section);
    }
    const root = section.lastElementChild as HTMLElement;
    const list = new LongList<T>(root, { key: ({ id }) => id ?? 0, row, acts: { open }, signal: this.signal });
    list.show(items);
    return list;
  }

  private async ask(): Promise<void> {
    // Started before `addOthers` and awaited after it, so both load at the same time. The `catch`
    // is attached at once: a failed message search counts as no messages, and its rejection
    // doesn't stay unhandled while the other answers are awaited.
    const texts = isSearched(this.query) ? this.lasting(() => this.askMessages()).catch(() => []) : [];
    let others: [chats: number, people: number];
    try {
      others = await this.addOthers();
    } catch (error) {
      if (this.isOver) return;
      // Matches from memory stay without an error message. Only when there are none does the error
      // take the place of the spinner.
      return this.own.length ? this.waits.remove() : this.waits.replaceWith(h(fault(error)));
    }
    const messages = this.readable(await texts);
    if (this.isOver) return;
    this.show(messages);
    // A query that is too unspecific for the first message search isn't searched again on news
    // either.
    if (isSearched(this.query))
      joinNews(
        () => this.query,
        () => this.look(),
        this.signal,
      );
    this.waits.remove();
    this.announceCounts(...others, messages.length);
  }

  /** With results from the device on screen, an error message helps nobody: the request is repeated until it succeeds. */
  private lasting = <T>(ask: () => Promise<T>): Promise<T> => (this.own.length ? untilAnswered(ask, this.signal) : ask());

  /** Adds found people and public chats that aren't in the user's list, and returns how many. */
  private async addOthers(): Promise<[chats: number, people: number]> {
    const { own, signal } = this;
    const q = encodeURIComponent(this.query);
    const [users, chats] = await Promise.all([
      this.lasting(() => api.get(`/api/users/search?q=${q}`, { as: answers.people, signal })),
      this.lasting(() => api.get(`/api/chats/search?q=${q}`, { as: answers.chats, signal })),
    ]);
    // These zeros aren't announced, because `ask` checks `isOver` itself before it goes on.
    if (this.isOver) return [0, 0];
    // Leaves out the chats listed above and those that the user has hidden, so a search doesn't
    // bring a hidden chat to light.
    const strange = chats.filter((chat) => !own.some((other) => other.id === chat.id) && !state.chats.get(chat.id)?.hidden);
    // Somebody whose private chat matched is already on the page as that chat.
    const people = users.filter((user) => !own.some((chat) => chat.peer?.id === user.id));
    this.add({ title: 'Каналы и группы', items: strange, row: publicRow, open: (chat) => openChat(chat.id, chat) });
    const row = (user: (typeof people)[0]) => userItem(user, { sub: user.username ? `@${user.username}` : '' });
    this.add({ title: 'Люди и боты', items: people, row, open: ({ id }) => openPrivate(id) });
    return [strange.length, people.length];
  }

  /**
   * The address is built at each call, so a repeated search uses what `lockedToo()` gives at that
   * moment.
   */
  private askMessages = (): Promise<FoundMessage[]> =>
    api.get(`/api/search/messages?q=${encodeURIComponent(this.query)}${lockedToo()}`, { as: more.foundMessages, signal: this.signal });

  /** A protected chat may have been locked since the request. */
  private readable = (found: FoundMessage[]): FoundMessage[] => found.filter((message) => mayBeFound(message.chat_id));

  private show(messages: FoundMessage[]): void {
    // The list is used again only while its section is on the page. `count` removes the section
    // once nothing is left, and a later result then needs a new one from `add`.
    if (this.messages?.root.isConnected) {
      this.messages.show(messages);
      return this.count(messages.length);
    }
    this.messages = this.add({
      title: 'Сообщения',
      items: messages,
      row: (message) => foundInChats(message, foundWords(message, this.query)),
      open: openFound,
      counted: true,
    });
    if (this.messages) keepCovered(this.messages, this.signal, (left) => this.count(left));
  }

  /**
   * May be called only once `messages` is set. With 0 left the heading goes too, not just the
   * rows.
   */
  private count(left: number): void {
    const section = this.messages!.root.closest('section')!;
    if (left) $('.section span', section)!.textContent = String(left);
    else section.remove();
  }

  /** Searches the messages again after one was sent, edited or deleted. */
  private async look(): Promise<void> {
    // Null stands for a failed request and leaves the shown messages alone, whereas an empty array
    // is a real answer and removes their section.
    const now = await this.askMessages().catch(() => null);
    if (now && !this.isOver) this.show(this.readable(now));
  }

  private announceCounts(strange: number, people: number, messages: number): void {
    // A kind with 0 results yields 0 instead of a phrase, and `filter(Boolean)` drops it. With 3
    // own chats, 1 other chat, nobody found and 2 messages, the text is «4 чата, 2 сообщения».
    const chats = this.own.length + strange;
    const found = [
      chats && plural(chats, 'чат', 'чата', 'чатов'),
      people && plural(people, 'человек', 'человека', 'человек'),
      messages && plural(messages, 'сообщение', 'сообщения', 'сообщений'),
    ].filter(Boolean);
    announce(found.join(', ') || 'Никого не найдено');
    // Works only after `ask` has removed the spinner, which would otherwise count as a child and
    // keep this note away.
    if (!this.results.childElementCount) fill(this.results, emptyState('search', 'Ничего не найдено', 'Попробуйте другой запрос'));
  }
}

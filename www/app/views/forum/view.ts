/*
 * Shows the topics of a group as a side panel or a page, and keeps them current until it closes.
 * Each load goes through `load`, which hands the answer to `take`; that stores it for the head,
 * the search and the menus. Events from the bus either load the list again or just redraw it. A
 * new record of the chat goes through `change`, which closes the view once the group is no forum
 * any more. One abort signal, `life`, ends the requests and listeners together.
 */
import { plural } from '#common/format';
import { folded } from '#common/messages/plaintext';
import type { ForumAnswer } from '#common/records/forum';
import type { Chat, Topic } from '#common/types';
import { checkTopics } from '#components/topics';
import { messages } from '#core/answers';
import { ApiError, api } from '#core/api';
import { debounce, ignore, latest } from '#core/async';
import { bus } from '#core/bus';
import { fetchChat, isLeaving } from '#core/chats/chats';
import { openTopics } from '#core/chats/opentopics';
import { typingText } from '#core/chats/typingtext';
import { ckeepTopics } from '#core/device/cache';
import type { Events } from '#core/events';
import { lsPlain } from '#core/ls';
import { record } from '#core/records';
import { onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { $, $$, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { longPress } from '#kit/longpress';
import { animate } from '#kit/motion';
import { titleIcons, vb } from '#kit/names';
import { opens } from '#kit/opens';
import { closeAllPages, openSide, push, type SidePanel, stack, stillWanted } from '#kit/pages';
import { typingDots } from '#kit/people';
import { redraw } from '#kit/redraw';
import { type RemoteList, remoteList, searchField } from '#kit/remotelist';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openChat, openChatInfo } from '#screens';
import { topicRow } from './row';
import './forum.css';

const checkAnswer = record<ForumAnswer>({ topics: checkTopics }, ['topics']);

/**
 * The menus load only when they are needed. `menu.ts` takes just a type from here, so the two
 * don't import each other at run time.
 */
const forumMenu = opens(async () => (await import('./menu')).forumMenu);
const topicMenu = opens(async () => (await import('./menu')).topicMenu);
const createTopic = opens(async () => (await import('./menu')).createTopic);

/** The storage key of the topic that the user read last. 0 is the general topic. */
const lastTopic = ({ id }: Chat): string => `fr_last_${id}`;

/** The topics of a group. In a wide window, this replaces the chat list beside the conversation. */
export class ForumView {
  /**
   * All topics in the order of the service, whatever the search shows. Empty also means that no
   * answer has come yet.
   */
  topics: Topic[] = [];
  icons?: string[];
  /** Whether the user may manage the topics. */
  isStaff = false;
  canCreate = false;

  readonly el: HTMLElement;
  readonly list: RemoteList<Topic>;
  readonly entry: Pick<SidePanel, 'close'>;
  /**
   * Aborted once, in `end`. Whatever is started for this view should take `signal`, or it outlives
   * the view.
   */
  private readonly life = new AbortController();
  readonly signal = this.life.signal;
  /**
   * Marks the start of each load, so that an older answer arriving late can't replace a newer one.
   */
  private readonly begin = latest();
  /**
   * The latest load, kept so that `jumpToMessage` can wait for the topics without asking for them
   * again.
   */
  private loading?: Promise<Topic[]>;
  /** Whether a topic may still open by itself. Null, or false when the user has opened something else meanwhile. */
  private mayOpen: (() => boolean) | null = null;
  /** Whether conversations were opened from the side panel: they close with it. */
  private hasPages = false;

  /**
   * The element has to exist first: the head, the list and the listeners all look up their parts
   * in it.
   */
  constructor(
    public chat: Chat,
    readonly side: boolean,
    autoOpen: boolean,
  ) {
    this.el = h(html`
      <section class="${side ? 'forum' : 'page forum'}" aria-label="${chat.title}">
        <header class="page-head chat-head" data-about-chat>
          <button class="icon-btn" data-back aria-label="Назад">${icon('back')}</button>
          <button class="peer" data-act="about"></button>
          <button class="icon-btn" data-act="search" aria-label="Поиск темы" aria-expanded="false">${icon('search')}</button>
          <button class="icon-btn" data-act="menu" aria-label="Ещё">${icon('more')}</button>
        </header>
        <div class="forum-search" hidden>${searchField('Поиск темы')}</div>
        <div class="page-body"></div>
        <button class="fab icon-btn" data-act="create" aria-label="Новая тема" title="Новая тема" hidden>${icon('plus', 28)}</button>
      </section>`);
    const onClose = () => this.end();
    // A page ignores the end of its forum while other pages lie above it. Checking the record
    // again when it comes back to the top makes up for that.
    this.entry = side ? openSide(this.el, { onClose }) : push(this.el, { onClose, onTop: (top) => top && this.change(this.chat) });
    // In a wide window, a topic opens beside the list.
    if (side && autoOpen) this.mayOpen = stillWanted();
    this.renderHead();
    this.list = remoteList<Topic>($('.page-body', this.el)!, {
      load: () => (this.loading = this.load()),
      // Only beside a conversation can a row be the current one; on a page no row is marked.
      row: (topic) => topicRow(this.chat, topic, side && topic.id === openTopics.get(chat.id)),
      acts: { open: (topic) => this.open(topic) },
      look: 'actions',
      height: 76,
      // The same empty list means two things: the search matches nothing, or the group has no
      // topics.
      empty: () => (this.filter ? emptyState('search', 'Ничего не найдено') : emptyState('chat', 'Тем пока нет')),
      signal: this.signal,
    });
    this.listen();
    this.follow();
  }

  /**
   * Read from the field each time, so there is no second copy of the search text to keep in step.
   */
  private get filter(): string {
    return folded($<HTMLInputElement>('.forum-search input', this.el)!.value.trim());
  }

  private get found(): Topic[] {
    const { filter } = this;
    // Both sides are folded the same way. An empty filter is part of every title, so without a
    // search all topics stay.
    return this.topics.filter(({ title = '' }) => folded(title).includes(filter));
  }

  /** Draws the topics that match the search. */
  render(): void {
    // Before the first answer, the list shows placeholders or an error.
    if (this.topics.length) this.list.show(this.found);
  }

  private renderHead(): void {
    const { chat, topics } = this;
    const typing = typingText(chat.id);
    const people = plural(chat.members_count ?? 0, 'участник', 'участника', 'участников');
    // Counts at least one, so the head never says "0 тем" before the first answer.
    const count = plural(Math.max(topics.length, 1), 'тема', 'темы', 'тем');
    redraw(
      $('.peer', this.el)!,
      html`
        ${avatar(chat, 42)}
        <span class="grow">
          <span class="title">${titleIcons(chat)}<span class="name">${chat.title}</span>${vb(chat)}${chat.muted && icon('bellOff', 15)}</span>
          <span class="status${typing && ' on'}">${typing ? html`${typingDots}${typing}` : `${people} · ${count}`}</span>
        </span>`,
    );
  }

  /**
   * Gives the list its rows, and as a side effect updates the whole view through `take`. An answer
   * that is no longer the latest is dropped, and the rows come from the topics already held.
   */
  private async load(): Promise<Topic[]> {
    const current = this.begin();
    const { id } = this.chat;
    try {
      const answer = await api.get(`/api/chats/${id}/topics`, { as: checkAnswer, signal: this.signal });
      if (current()) this.take(answer);
    } catch (error) {
      // False for errors that carry no status, such as a lost connection; they match none of the
      // cases below.
      const status = error instanceof ApiError && error.status;
      // The group is no longer a forum: its new record leads to the right page.
      if (status === 400) await fetchChat(id).catch(ignore);
      if (status === 403 || status === 404) this.gone();
      // Thrown on in every case, so that the list can show the error.
      throw error;
    }
    // The filtered topics, so a reload during a search doesn't bring back the other rows.
    return this.found;
  }

  private take({ topics, icons, can_create, is_staff }: ForumAnswer): void {
    // Must be checked before `topics` is replaced, since an empty array marks the first answer.
    // The rows are drawn only after `load` returns, hence the wait for a frame.
    if (!this.topics.length) requestAnimationFrame(() => this.enter());
    this.topics = topics;
    void ckeepTopics(this.chat.id, topics);
    this.icons = icons;
    this.canCreate = can_create;
    this.isStaff = is_staff;
    $('.fab', this.el)!.hidden = !can_create;
    this.renderHead();
    // Used up by the first answer: later reloads must not open a topic by themselves.
    const { mayOpen } = this;
    this.mayOpen = null;
    const last = lsPlain.get(lastTopic(this.chat), 0);
    // If the remembered topic no longer exists, the first one is taken. Without a stored value the
    // id is 0, the general topic.
    const topic = topics.find(({ id }) => id === last) ?? topics[0];
    if (topic && mayOpen?.()) void this.open(topic, { auto: true });
  }

  /** The first rows slide in one after another. */
  private enter(): void {
    for (const [i, row] of $$('.chat-item', this.el).slice(0, 13).entries())
      animate(row, [{ opacity: 0, transform: 'translateY(12px)' }, {}], { duration: 300, delay: i * 25, fill: 'backwards' });
  }

  /** Opens a topic. `auto`: the user hasn't tapped it. */
  open(topic: Topic, { auto, jumpTo }: { auto?: boolean; jumpTo?: number } = {}): Promise<void> {
    const { chat } = this;
    if (!auto) haptic(6);
    // From now on, closing the side panel closes the pages as well.
    this.hasPages = true;
    // Stored for topics that open by themselves too, not just for tapped ones.
    lsPlain.set(lastTopic(chat), topic.id);
    return openChat(chat.id, chat, { topic, jumpTo });
  }

  /** Opens the topic of a message, and scrolls to it. */
  async jumpToMessage(id: number): Promise<void> {
    // Taken before the requests, to notice whether the user goes elsewhere while they run.
    const wanted = stillWanted();
    const path = `/api/chats/${this.chat.id}/messages?around=${id}&limit=1`;
    // If a request fails, the list of topics is there to choose from.
    const answers = await Promise.all([api.get(path, { as: messages }), this.loading]).catch(() => null);
    if (!answers || !wanted()) return;
    // The answer may hold a neighbour instead of the message. Asked for 31 and given 30, `find`
    // yields nothing, and the id becomes 0, the general topic.
    const topicId = answers[0].find((message) => message.id === id)?.topic_id ?? 0;
    // Falls back to the first topic when that one isn't in the list.
    const topic = this.topics.find((one) => one.id === topicId) ?? this.topics[0];
    if (topic) await this.open(topic, { auto: true, jumpTo: id });
  }

  private listen(): void {
    const { el, signal } = this;
    const field = $<HTMLInputElement>('.forum-search input', el)!;
    // Typing filters the loaded topics only; no request is made.
    field.oninput = () => this.render();
    onActs(el, {
      about: () => void openChatInfo(this.chat.id),
      menu: () => void forumMenu(this).catch(showError),
      create: () => void createTopic(this).catch(showError),
      search(button) {
        const bar = $('.forum-search', el)!;
        bar.hidden = !bar.hidden;
        button.ariaExpanded = String(!bar.hidden);
        if (!bar.hidden) return field.focus();
        field.value = '';
        // Setting `value` from code fires no event, so one is sent by hand. Otherwise the list
        // would stay filtered by a search that is no longer visible.
        field.dispatchEvent(new Event('input'));
      },
    });
    el.addEventListener('click', ({ target }) => {
      // Only the side panel is closed from here.
      if (this.side && (target as Element).closest('[data-back]')) this.entry.close();
    });
    const menuOf = (_event: Event, { dataset }: HTMLElement) => {
      // The id in the markup is text, so it has to be a number to match. A topic that has vanished
      // meanwhile opens no menu.
      const topic = this.topics.find(({ id }) => id === Number(dataset.id));
      if (topic) void topicMenu(this, topic).catch(showError);
    };
    longPress($('.page-body', el)!, menuOf, { match: '.chat-item', signal });
  }

  private follow(): void {
    const { signal } = this;
    const { id } = this.chat;
    // Binds each listener to the life of the view, so none has to be removed by hand.
    const on = <E extends keyof Events>(event: E, run: (payload: Events[E]) => void) => bus.on(event, run, { signal });
    // Several events within a short time, such as a burst of messages, lead to one reload.
    const soon = debounce(300, () => void this.list.reload());
    // A reload that is still waiting must not run after the view has closed.
    signal.addEventListener('abort', soon.cancel);
    for (const event of ['ws:topics:changed', 'msg:new', 'topic:msg', 'msg:edit', 'msg:delete'] as const)
      on(event, ({ chat_id }) => chat_id === id && soon());
    on('forum:refresh', (chatId) => chatId === id && soon());
    // Loads at once and without comparing ids, as the event isn't about a single chat.
    on('resync', () => void this.list.reload());
    on('typing', (chatId) => chatId === id && this.renderHead());
    on(`chat:${id}`, (chat) => this.change(chat));
    // The open conversation or the date may have changed.
    on('chats', (changed) => (changed ?? id) === id && this.render());
    on('chat_removed', (chatId) => chatId === id && this.gone());
  }

  /**
   * The single place where a new record of the chat arrives. The view stays while the user is a
   * member and the group is a forum but no server; otherwise it makes way for the plain
   * conversation.
   */
  private change(chat: Chat): void {
    this.chat = chat;
    if (chat.member && chat.forum && !chat.server) {
      this.renderHead();
      return this.render();
    }
    // Pages above this one stay: the change was probably made in the settings.
    if (!this.side && stack.at(-1)?.el !== this.el) return;
    // Closes before the conversation opens: `end` may close all pages, and would take the new one
    // with them.
    this.entry.close();
    // The group is a server now, or has no topics any more.
    if (chat.member) void openChat(chat.id);
  }

  private gone(): void {
    // Who is leaving the chat knows why it disappears, so the notice is left out.
    if (!isLeaving(this.chat.id)) toast('Чат недоступен');
    this.entry.close();
  }

  private end(): void {
    this.life.abort();
    // Pages are closed only if a topic was opened from this panel, so those opened without it
    // stay.
    if (this.side && this.hasPages) closeAllPages();
  }
}

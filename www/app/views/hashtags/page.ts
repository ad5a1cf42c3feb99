/*
 * Opens a page that searches for one tag in up to four places, each in its own tab. Tabs are tried
 * from the first on until one has results, and a choice by the user ends this automatic search.
 * Every tab loads its pages through the same function, which asks the service, updates the count
 * in the head and decides whether to move on. The tabs share the count line and the scope being
 * tried, so an answer for a tab that was left must change neither.
 */
import { plural } from '#common/format';
import { plainText } from '#common/messages/plaintext';
import type { FoundMessage, Post } from '#common/types';
import { foundInChats, highlight, keepCovered, lockedToo, mayBeFound, openFound } from '#components/found';
import { postList } from '#components/posts/list';
import { posts } from '#core/answers';
import { foundMessages } from '#core/answers-more';
import { api } from '#core/api';
import { record } from '#core/records';
import { state } from '#core/state';
import { $, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { type Page, remoteList } from '#kit/remotelist';
import { emptyState } from '#kit/states';
import { type Pane, type Tabs, tabs } from '#kit/tabs';
import './hashtags.css';

const SCOPES = {
  chat: { label: 'Этот чат', none: 'В этом чате нет сообщений с этим хэштегом' },
  chats: { label: 'Мои чаты', none: 'В ваших чатах нет сообщений с этим хэштегом' },
  channels: { label: 'Каналы', none: 'В публичных каналах нет публикаций с этим хэштегом' },
  feed: { label: 'Лента', none: 'В ленте нет постов с этим хэштегом' },
};

/** So many characters of a message are drawn. Its two lines hold fewer. */
const SHOWN = 300;

type Scope = keyof typeof SCOPES;
type Cursor = number | string;

/**
 * The feed is read from `posts`, the other scopes from `items`. `next` is the cursor for the
 * following page.
 */
interface Answer {
  items?: FoundMessage[];
  posts?: Post[];
  next?: Cursor | null;
}
const checkAnswer = record<Answer>({ items: foundMessages, posts });

export function openHashtag(given: string, chatId?: number | null): void {
  const tag = given.replace(/^#/, '').trim();
  // The length is measured without the sign: "#м" leaves one character and opens nothing.
  if (tag.length < 2) return;
  const context = state.chats.get(chatId ?? 0);
  const { el, signal } = page({
    title: `#${tag}`,
    body: html`
      <div class="page-body tags-page">
        <div class="tags-head">
          <span class="tile orange">${icon('hash', 26)}</span>
          <span class="grow"><b class="name">#${tag}</b><small class="tags-count" role="status"></small></span>
        </div>
        <div class="tags-found"></div>
      </div>`,
  });
  const showCount = (text: string) => {
    $('.tags-count', el)!.textContent = text;
  };

  // The tab for the current chat is offered only if that chat is in the state.
  const offered = (Object.keys(SCOPES) as Scope[]).filter((scope) => scope !== 'chat' || context);
  let places: Tabs<Scope> | undefined;
  /** The tab that is being searched. Empty tabs are skipped until one has results or the user chooses one. */
  let trying: Scope | undefined = offered[0];
  // `trying` is set before the tab is shown, because drawing compares its scope with it. After
  // "feed", the last scope, `next` is undefined: the automatic search ends and the first tab is
  // shown again.
  const tryNext = () => {
    const next = offered[offered.indexOf(trying as Scope) + 1];
    trying = next;
    places?.show(next ?? offered[0]);
  };

  const draw = (scope: Scope) => (pane: HTMLElement, signal: AbortSignal) => {
    let count = 0;
    showCount('Поиск…');
    // The scope differs from the one being tried when the user has chosen this tab, so it stays
    // open even if it is empty.
    if (scope !== trying) trying = undefined;
    /** The next page of the results. `take` picks them from the service's answer. */
    const find = async <T>(take: (answer: Answer) => readonly T[], after?: Cursor): Promise<Page<T, Cursor>> => {
      const where = new URLSearchParams({
        tag,
        scope,
        ...(chatId && { chat_id: String(chatId) }),
        ...(after && { before: String(after) }),
      });
      const answer = await api.get(`/api/hashtags/search?${where}${lockedToo()}`, { as: checkAnswer, signal });
      const { next } = answer;
      const found = take(answer);
      // The tab may have been left while the request ran. A late answer would otherwise overwrite
      // the count or skip a tab.
      if (signal.aborted) return { items: [] };
      if (found.length) trying = undefined;
      else if (trying) {
        // This pane is being left, so it gets an empty page without a cursor and loads no more.
        tryNext();
        return { items: [] };
      }
      // A first page restarts the count and later ones add to it: 20 results and then 15 give 35.
      // Only what `take` lets through is counted, so messages from covered chats don't show up in
      // the number.
      count = (after ? count : 0) + found.length;
      const results = plural(count, 'результат', 'результата', 'результатов');
      showCount(count ? `${next ? 'Больше ' : ''}${results}` : 'Ничего не найдено');
      return { items: found, next };
    };
    const empty = emptyState('hash', 'Ничего не найдено', SCOPES[scope].none);
    if (scope === 'feed') return void postList(pane, { load: ({ after }) => find(({ posts = [] }) => posts, after), empty, signal });
    const list = remoteList<FoundMessage, Cursor>(pane, {
      load: ({ after }) => find(({ items = [] }) => items.filter((message) => mayBeFound(message.chat_id)), after),
      row: (message) => foundInChats(message, highlight(plainText(message.text).slice(0, SHOWN), `#${tag}`, true)),
      empty,
      acts: { open: openFound },
      signal,
    });
    keepCovered(list, signal);
  };

  const panes = Object.fromEntries(offered.map((scope): [Scope, Pane] => [scope, { label: SCOPES[scope].label, draw: draw(scope) }]));
  places = tabs($('.tags-found', el)!, panes as Record<Scope, Pane>, { label: 'Где искать', segments: true, signal });
}

/*
 * Lays a search over a conversation, lists the found messages page by page and opens the chosen
 * one. An ordinary chat is searched by the service; a secret one is searched on the device, by
 * comparing the decrypted contents. Leaving the search ends its requests and uncovers the
 * conversation, and this happens before a found message is opened.
 */
import { dayLabel } from '#common/format';
import { PER_PAGE } from '#common/limits';
import { namesOf } from '#common/messages/kinds';
import { folded } from '#common/messages/plaintext';
import type { Message } from '#common/types';
import { foundRow, foundWords, joinNews, keepTrue } from '#components/found';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { faceOf } from '#core/people/presence';
import type { SecretPayload } from '#core/secret/envelope';
import { $, discard, h, html, none } from '#kit/html';
import { icon } from '#kit/icons';
import { type Page, pageBefore, type RemoteList, remoteList } from '#kit/remotelist';
import { emptyState } from '#kit/states';
import { openChat } from '#screens';
import { jumpOrLoad } from '../list/load';
import type { ChatView } from '../view';
import './search.css';

/** Covers the conversation with a search. The returned function closes it. */
export function searchMode(view: ChatView, onLeave: () => void): () => void {
  const layer = h(html`
    <div class="chat-search" role="search">
      <button type="button" class="icon-btn" aria-label="Закрыть поиск">${icon('back')}</button>
      <div class="grow"></div>
    </div>`);
  const life = new AbortController();
  const signal = AbortSignal.any([view.signal, life.signal]);
  // `inert` keeps keyboard and screen readers out of the covered conversation.
  const covered = [...(view.el.children as HTMLCollectionOf<HTMLElement>)].filter((part) => !part.inert);
  // Parts that were inert before are not in `covered`, so leaving doesn't free what something else
  // has blocked. The layer itself is appended later and stays usable.
  for (const part of covered) part.inert = true;
  const leave = () => {
    // The back button, a chosen message and the caller can all get here, but `onLeave` must run
    // once.
    if (life.signal.aborted) return;
    life.abort();
    for (const part of covered) part.inert = false;
    discard(layer);
    // Works only after `inert` is lifted, since an inert element can't take the focus.
    $('[data-act="chat-menu"]', view.el)?.focus({ preventScroll: true });
    onLeave();
  };
  $('.icon-btn', layer)!.onclick = leave;
  view.el.append(layer);

  // The type is written out because `row` refers to `list` inside its own initializer.
  const list: RemoteList<Message> = remoteList<Message, number>($('.grow', layer)!, {
    search: 'Поиск сообщений',
    look: 'actions',
    // An empty field gives an empty list without a request.
    load: async ({ query, after }) => (query ? find(view, query, after, signal) : []),
    row: (message) => foundMessage(view, message, list.input?.value.trim() ?? ''),
    empty: (query) => (query ? emptyState('search', 'Ничего не найдено') : none),
    waits: none,
    acts: {
      open(message) {
        // The conversation must be uncovered before it can scroll to the message.
        leave();
        return show(view, message);
      },
    },
    signal,
  });
  keepTrue(list, signal);
  joinNews(
    () => list.input?.value ?? '',
    () => list.reload(),
    signal,
  );
  list.input?.focus();
  return leave;
}

/**
 * `before` is the position where the previous page ended; without it the search starts at the
 * newest messages.
 */
async function find(
  { id, isSecret }: ChatView,
  query: string,
  before: number | undefined,
  signal: AbortSignal,
): Promise<Page<Message, number>> {
  if (!isSecret) {
    const path = `/api/chats/${id}/search?q=${encodeURIComponent(query)}${before ? `&before=${before}` : ''}`;
    return pageBefore(await api.get(path, { as: answers.messages, signal }), PER_PAGE.found, before);
  }
  const { findSecret } = await import('#core/secret/history');
  // Query and content are folded alike, or they would not compare.
  const words = folded(query);
  // A file can be found by the names of its kind, too. `join` turns a missing text into an empty
  // string.
  const named = ({ t = 'text', text, media }: SecretPayload) => [text, ...namesOf({ type: t, media })].join(' ');
  // The query is looked for as one piece, so two words have to stand side by side in the content.
  return findSecret(id, (content) => folded(named(content)).includes(words), { before, signal });
}

/**
 * A message without a sender appears under the face and title of the chat.
 */
function foundMessage({ chat }: ChatView, message: Message, query: string) {
  const { sender, created_at } = message;
  return foundRow({
    face: sender ?? faceOf(chat),
    size: 40,
    title: sender?.name ?? chat.title,
    when: dayLabel(created_at),
    words: foundWords(message, query),
  });
}

/** Opens a found message, in a forum in its topic. */
function show(view: ChatView, { id, topic_id }: Message): Promise<void> {
  // A message without a topic belongs to the general one, 0.
  const topic = topic_id ?? 0;
  // A view without `topicId` shows no single topic and can jump by itself. In topic 5, a message
  // of topic 0 opens another page.
  if (view.topicId !== undefined && topic !== view.topicId) return openChat(view.id, null, { topic, jumpTo: id ?? undefined });
  return jumpOrLoad(view, id as number);
}

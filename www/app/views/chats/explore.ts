/*
 * Shows a page for finding channels and groups through the service. `remoteList` passes the query
 * to `load` and draws the answer with `row`, and opening a row leads to the chat. When the page is
 * on top again, the list is loaded anew, so that the tick on joined chats is current.
 */
import { plural } from '#common/format';
import { plainText } from '#common/messages/plaintext';
import type { Chat } from '#common/types';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { avatar } from '#kit/avatar';
import { $, html } from '#kit/html';
import { icon } from '#kit/icons';
import { titleIcons, vb } from '#kit/names';
import { readyToType } from '#kit/overlays';
import { page } from '#kit/pages';
import { remoteList } from '#kit/remotelist';
import { emptyState } from '#kit/states';
import { openChat } from '#screens';

/**
 * A missing `members_count` counts as 0. The three words are the Russian forms that go with 1, 2
 * and 5.
 */
const count = ({ type, members_count: people = 0 }: Chat): string =>
  type === 'channel' ? plural(people, 'подписчик', 'подписчика', 'подписчиков') : plural(people, 'участник', 'участника', 'участников');

const row = (chat: Chat) => html`
  <button class="item" data-id="${chat.id}">
    ${avatar(chat, 50)}
    <span class="grow">
      <span class="title-line">${titleIcons(chat)}<span class="name">${chat.title}</span>${vb(chat)}</span>
      <small class="name">${[count(chat), plainText(chat.description ?? '')].filter(Boolean).join(' · ')}</small>
    </span>
    ${chat.member && icon('check', 20)}
  </button>`;

export function explore(): void {
  // `onTop` uses `list`, which gets its value only after `page` has returned, so a call with
  // `true` must not come earlier.
  const { el, signal } = page({
    title: 'Сообщества',
    body: html`<div class="page-body"></div>`,
    // The user may have joined one of the chats on the page above.
    onTop: (top) => top && void list.reload(),
  });
  const list = remoteList<Chat>($('.page-body', el)!, {
    search: 'Поиск каналов и групп',
    // Without the encoding, a query such as `a&b` would end at the `&`, and `b` would be read as
    // another parameter.
    load: ({ query }) => api.get(`/api/chats/search?q=${encodeURIComponent(query)}`, { as: answers.chats, signal }),
    row,
    acts: { open: (chat) => openChat(chat.id, chat) },
    empty: emptyState('compass', 'Пока ничего нет', 'Создайте первый канал или группу!'),
    signal,
  });
  readyToType(list.input);
}

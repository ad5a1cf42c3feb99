import { api } from '#core/api';
import { debounce, latest } from '#core/async';
import { plural } from '#core/format';
import { plainText } from '#core/plaintext';
import type { Chat } from '#core/types';
import { avatar } from '#kit/avatar';
import { $, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { titleIcons, vb } from '#kit/names';
import { readyToType } from '#kit/overlays';
import { page } from '#kit/pages';
import { skeletonList } from '#kit/people';
import { openChat } from '#screens';
import { fault } from './fault';

const count = ({ type, members_count: people = 0 }: Chat): string =>
  type === 'channel' ? plural(people, 'подписчик', 'подписчика', 'подписчиков') : plural(people, 'участник', 'участника', 'участников');

const row = (chat: Chat) => html`
  <button class="item" data-id="${chat.id}">
    ${avatar(chat, 50)}
    <span class="grow">
      <span class="title-line">${titleIcons(chat)}<span class="name">${chat.title}</span>${vb(chat)}</span>
      <small class="name">${count(chat)}${chat.description && ` · ${plainText(chat.description)}`}</small>
    </span>
    ${chat.member && icon('check', 20)}
  </button>`;

/** The directory of public channels and groups. */
export function explore(): void {
  const { el, signal } = page({
    title: 'Сообщества',
    // The user may have joined one of them meanwhile.
    onTop: (top) => top && void load(),
    body: html`
      <div class="page-body">
        <label class="search">${icon('search', 20)}<input type="search" placeholder="Поиск каналов и групп" aria-label="Поиск каналов и групп"></label>
        <div class="explore-list">${skeletonList(6)}</div>
      </div>`,
  });
  const list = $('.explore-list', el)!;
  const input = $<HTMLInputElement>('input', el)!;
  const begin = latest();
  let found: Chat[] = [];

  const load = async () => {
    const current = begin();
    try {
      const chats = await api.get<Chat[]>(`/api/chats/search?q=${encodeURIComponent(input.value.trim())}`, { signal });
      if (!current()) return;
      found = chats;
      fill(
        list,
        chats.length
          ? html`<div class="list">${chats.map(row)}</div>`
          : html`<div class="empty">${icon('compass', 48)}<h3>Пока ничего нет</h3><p>Создайте первый канал или группу!</p></div>`,
      );
    } catch (error) {
      if (current() && !signal.aborted) fill(list, fault(error));
    }
  };
  const soon = debounce(250, load);
  input.oninput = () => {
    // What the earlier words find is no answer to these.
    begin();
    soon();
  };
  list.onclick = (event) => {
    const target = event.target as Element;
    if (target.closest('[data-act="again"]')) return void load();
    const id = Number(target.closest<HTMLElement>('.item')?.dataset.id);
    const chat = found.find((entry) => entry.id === id);
    if (chat) void openChat(id, chat);
  };
  readyToType(input);
  void load();
}

import { api } from '#core/api';
import { debounce, latest } from '#core/async';
import { compareChats } from '#core/chatorder';
import { faceOf } from '#core/presence';
import { state } from '#core/state';
import type { Chat, FriendLists, User } from '#core/types';
import { onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { $, $$, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { fillLong } from '#kit/longlist';
import { readyToType } from '#kit/overlays';
import { skeletonList, userItem } from '#kit/people';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';

interface PickOptions {
  title?: string;
  multiple?: boolean;
  button?: string;
  exclude?: number[];
}

/** Lets the user choose people, friends first; null when the sheet is closed without a choice. */
export function pickUsers({
  title = 'Выберите',
  multiple = true,
  button = 'Готово',
  exclude = [],
}: PickOptions = {}): Promise<User[] | null> {
  return new Promise((resolve) => {
    const picked = new Map<number, User>();
    let shown: User[] = [];
    let friends: User[] = [];
    let result: User[] | null = null;

    const body = h(html`
      <div>
        <label class="search pick-search">${icon('search', 20)}<input type="search" placeholder="Поиск людей и ботов" aria-label="Поиск людей и ботов"></label>
        <div class="actions pick-list">${skeletonList(8)}</div>
      </div>`);
    const list = $('.pick-list', body)!;
    const input = $<HTMLInputElement>('input', body)!;
    const foot = multiple ? h<HTMLButtonElement>(html`<button class="btn primary wide">${button}</button>`) : undefined;
    const { close, signal } = sheet({ title, body, foot, full: true, onClose: () => resolve(result) });
    const finish = (users: User[]) => {
      result = users;
      close();
    };
    readyToType(input);
    if (foot) foot.onclick = () => finish([...picked.values()]);

    const draw = (users: User[]) => {
      shown = users.filter((user) => !exclude.includes(user.id));
      const rows = shown.map((user) => userItem(user, { end: multiple && html`<span class="check"></span>` }));
      const none = input.value.trim() ? 'Никого не найдено' : 'Введите имя, чтобы найти человека';
      fill(list, rows.length ? html`${rows}` : html`<div class="empty"><p>${none}</p></div>`);
      if (multiple) for (const row of $$('.item', list)) tell(row);
    };
    const tell = (row: HTMLElement) => {
      const on = picked.has(Number(row.dataset.id));
      row.role = 'checkbox';
      row.ariaChecked = String(on);
      $('.check', row)?.classList.toggle('on', on);
    };

    list.onclick = (event) => {
      const row = (event.target as Element).closest<HTMLElement>('.item');
      const user = shown.find((entry) => entry.id === Number(row?.dataset.id));
      if (!row || !user) return;
      if (!foot) return finish([user]);
      if (!picked.delete(user.id)) picked.set(user.id, user);
      tell(row);
      foot.textContent = picked.size ? `${button} (${picked.size})` : button;
    };

    const begin = latest();
    const search = debounce(250, async () => {
      const query = input.value.trim();
      const current = begin();
      if (!query) return draw(friends);
      const found = await api.get<User[]>(`/api/users/search?q=${encodeURIComponent(query)}`, { signal }).catch(() => null);
      if (found && current()) draw(found);
    });
    input.oninput = search;
    signal.addEventListener('abort', search.cancel);

    void api
      .get<FriendLists>('/api/friends', { signal })
      .then((lists) => lists.friends)
      .catch(() => [])
      .then((users) => {
        friends = users;
        // A search that began earlier may have failed, and the grey rows would stay.
        if (!input.value.trim() || $('.sk', list)) draw(friends);
      });
  });
}

const KINDS: Record<string, string> = { private: 'Личный чат', group: 'Группа', channel: 'Канал' };

/** Callers post plain content, so neither secret nor hidden chats are offered, nor channels where the user only reads. */
const takesPosts = (chat: Chat): boolean =>
  !!chat.member &&
  !chat.hidden &&
  chat.type !== 'secret' &&
  !chat.secret &&
  (chat.type !== 'channel' || chat.role === 'owner' || chat.role === 'admin');

/** Lets the user choose a chat and tells how handing it over went. */
export function shareToChats(onPick: (chat: Chat) => Promise<unknown> | undefined): void {
  const chats = [...state.chats.values()].filter(takesPosts).sort(compareChats);
  const body = h(html`<div class="actions long"></div>`);
  fillLong(
    body,
    chats,
    (chat) => html`
      <button class="item" data-act="pick" data-id="${chat.id}">
        ${avatar(faceOf(chat), 44)}
        <span class="grow"><span class="name">${chat.title}</span><small>${chat.saved ? 'Сохранённые' : KINDS[chat.type]}</small></span>
      </button>`,
  );
  const { close } = sheet({ title: 'Переслать в…', body, full: true });
  onActs(body, {
    pick: async (row) => {
      const chat = chats.find(({ id }) => id === Number(row.dataset.id))!;
      close();
      try {
        const outcome = await onPick(chat);
        toast(outcome === 'queued' ? 'Отправим, когда появится связь' : 'Отправлено');
      } catch (error) {
        showError(error);
      }
    },
  });
}

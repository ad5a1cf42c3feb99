/*
 * Opens sheets in which the user picks people or a chat. `pickUsers` returns a promise that
 * settles when its sheet closes: picks are gathered in a map outside the rows, and `finish` stores
 * them as the result before closing. `shareToChats` works the other way round: it closes its sheet
 * first, then hands the chat to the callback and shows how that went. Both tie their lists to the
 * signal of the sheet.
 */
import type { Chat, User } from '#common/types';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { compareChats } from '#core/chats/order';
import { faceOf } from '#core/people/presence';
import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { h, html } from '#kit/html';
import { LongList } from '#kit/longlist';
import { readyToType } from '#kit/overlays';
import { userItem } from '#kit/people';
import { remoteList } from '#kit/remotelist';
import { flip } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';

interface PickOptions {
  title?: string;
  multiple?: boolean;
  button?: string;
  exclude?: number[];
  /** Leaves out bots. */
  onlyPeople?: boolean;
}

/** Lets the user choose people: friends first, then others they write with. Null when they close the sheet. */
export function pickUsers({
  title = 'Выберите',
  multiple = true,
  button = 'Готово',
  exclude = [],
  onlyPeople = false,
}: PickOptions = {}): Promise<User[] | null> {
  return new Promise((resolve) => {
    // Holds the picks apart from the rows, which come and go with each search. A map keeps the
    // order of insertion, so someone removed and picked again moves to the end.
    const picked = new Map<number, User>();
    // Stays null unless `finish` sets it, so closing the sheet in another way resolves to null.
    let result: User[] | null = null;
    const foot = multiple ? h<HTMLButtonElement>(html`<button class="btn primary wide">${button}</button>`) : undefined;
    const { body, close, signal } = sheet({ title, foot, full: true, onClose: () => resolve(result) });
    const finish = (users: User[]) => {
      result = users;
      close();
    };

    // Keeps the request for friends, so clearing the search doesn't ask again.
    let friends: Promise<User[]> | undefined;
    const askFriends = async () => {
      try {
        const { friends } = await api.get('/api/friends', { as: answers.friendLists, signal });
        // A friend with a private chat would otherwise be listed twice. Bots among the chats are
        // left out here; those among the friends stay unless `onlyPeople` is set.
        const known = new Set(friends.map(({ id }) => id));
        const others = [...state.chats.values()].flatMap(({ type, peer, hidden }) =>
          type === 'private' && peer && !peer.is_bot && !hidden && !known.has(peer.id) ? peer : [],
        );
        return [...friends, ...others];
      } catch (error) {
        // This is the outer promise, not the list in the `try` block. Forgetting it lets the next
        // load ask again; otherwise the failure would be kept until the sheet closes.
        friends = undefined;
        throw error;
      }
    };
    const list = remoteList<User>(body, {
      search: onlyPeople ? 'Поиск людей' : 'Поиск людей и ботов',
      look: 'actions',
      load: async ({ query }) => {
        const found = query
          ? api.get(`/api/users/search?q=${encodeURIComponent(query)}`, { as: answers.people, signal })
          : (friends ??= askFriends());
        // Filters friends and search results alike, on each load, so the kept list stays complete.
        return (await found).filter(({ id, is_bot }) => !exclude.includes(id) && !(onlyPeople && is_bot));
      },
      // The tick comes from the map, so a row drawn again after a search still shows it. Without
      // `multiple`, rows get no tick.
      row: (user) => userItem(user, { checked: multiple ? picked.has(user.id) : undefined }),
      empty: (query) => emptyState('users', query ? 'Никого не найдено' : 'Введите имя, чтобы найти человека'),
      acts: {
        open(user, row) {
          // There is no foot when just one person is wanted, so the first tap finishes.
          if (!foot) return finish([user]);
          if (flip(row)) picked.set(user.id, user);
          else picked.delete(user.id);
          // With three picked, the button reads "Готово (3)"; with none, the count disappears.
          foot.textContent = picked.size ? `${button} (${picked.size})` : button;
        },
      },
      signal,
    });
    readyToType(list.input);
    if (foot) foot.onclick = () => finish([...picked.values()]);
  });
}

const KINDS: Record<string, string> = { private: 'Личный чат', group: 'Группа', channel: 'Канал' };

/** Only chats that take plain messages from the user: no secret or hidden ones, and no channels where they only read. */
const takesPosts = (chat: Chat): boolean =>
  !!chat.member &&
  !chat.hidden &&
  chat.type !== 'secret' &&
  !chat.secret &&
  (chat.type !== 'channel' || chat.role === 'owner' || chat.role === 'admin');

/**
 * Outcomes of `onPick` that need words of their own. Any other one except null, even undefined, is
 * shown as "Отправлено".
 */
const SAID = { queued: 'Отправим, когда появится связь', partly: 'Отправлено, кроме того, что уже удалили' };

/** Lets the user choose a chat to send something to, and shows the outcome. */
export function shareToChats(onPick: (chat: Chat) => Promise<unknown> | undefined): void {
  // Taken once: chats that come or go while the sheet is open don't change the list.
  const chats = [...state.chats.values()].filter(takesPosts).sort(compareChats);
  const { body, close, signal } = sheet({ title: 'Переслать в…', full: true, body: html`<div class="actions"></div>` });
  const list = new LongList<Chat>(body.firstElementChild as HTMLElement, {
    key: (chat) => chat.id,
    row: (chat) => html`
      <button class="item" data-id="${chat.id}">
        ${avatar(faceOf(chat), 44)}
        <span class="grow"><span class="name">${chat.title}</span><small>${chat.saved ? 'Избранное' : KINDS[chat.type]}</small></span>
      </button>`,
    acts: {
      async open(chat) {
        close();
        // If this rejects, the toast below is skipped, so nothing is reported as sent.
        const outcome = await onPick(chat);
        // Null means that the user has cancelled.
        if (outcome !== null) toast(SAID[outcome as keyof typeof SAID] ?? 'Отправлено');
      },
    },
    signal,
  });
  list.show(chats);
}

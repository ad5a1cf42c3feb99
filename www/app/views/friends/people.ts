import type { FriendLists, Friendship, User } from '#common/types';
import { bus } from '#core/bus';
import { befriend, dropRequest } from '#core/people/friends';
import { busy } from '#kit/actions';
import { $, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { LongList } from '#kit/longlist';
import { userItem } from '#kit/people';
import type { Named } from '#kit/rows';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openPrivate, openUser, startCall } from '#screens';

/** A person in a list of the tab, and their relation to the user. */
export interface ListedPerson {
  user: User;
  friend: Friendship | null;
  /** The row has buttons to decline or cancel the request. Elsewhere, it only shows that one was sent. */
  asked?: boolean;
  /** The second line. By default, it is the person's activity. */
  sub?: string;
}

const friendships = new Map<number, Friendship>();
let known = false;

/** Remembers the relations from the service's latest lists. */
export function keepFriendships({ friends, incoming, outgoing }: FriendLists): void {
  known = true;
  friendships.clear();
  for (const { id } of friends) friendships.set(id, 'friends');
  for (const { id } of incoming) friendships.set(id, 'incoming');
  for (const { id } of outgoing) friendships.set(id, 'outgoing');
}

/** The relation from the latest lists: the record of a search result may be older. */
export const friendshipWith = (user: User & { friend?: Friendship | null }): Friendship | null =>
  known ? (friendships.get(user.id) ?? null) : (user.friend ?? null);

const change = async (user: User, wanted: boolean): Promise<void> => {
  const to = wanted ? await befriend(user.id) : await dropRequest(user.id).then(() => null);
  haptic(10);
  if (to) friendships.set(user.id, to);
  else friendships.delete(user.id);
  if (to === 'friends') toast(`${user.name} теперь ваш друг 🎉`);
  if (to === 'outgoing') toast('Заявка отправлена');
  bus.emit('friends:changed');
};

/** The actions of the buttons beside a person. */
export const deeds = {
  write: (user: User) => openPrivate(user.id),
  call: (user: User) => startCall(user, false),
  /** Sends a friend request, or accepts one. */
  befriend: (user: User) => change(user, true),
  /** Declines a request, or cancels the user's own. */
  drop: (user: User) => change(user, false),
};

const write = (named: Named): Html =>
  html`<button type="button" class="icon-btn" data-act="write" title="Написать" ${named('Написать')}>${icon('chat')}</button>`;

function buttons({ user, friend, asked }: ListedPerson, named: Named): Html {
  if (friend === 'friends')
    return html`${write(named)}<button type="button" class="icon-btn" data-act="call" title="Позвонить" ${named('Позвонить')}>${icon('phone')}</button>`;
  if (friend === 'incoming')
    return html`<button type="button" class="btn small primary" data-act="befriend" ${named('Принять')}>Принять</button>${
      asked &&
      html`<button type="button" class="icon-btn" data-act="drop" title="Отклонить" ${named('Отклонить')}>${icon('close', 22)}</button>`
    }`;
  if (friend === 'outgoing')
    return asked
      ? html`<button type="button" class="btn small" data-act="drop" ${named('Отменить')}>Отменить</button>`
      : html`<small>Заявка отправлена</small>`;
  if (user.is_bot) return write(named);
  return html`<button type="button" class="btn small soft" data-act="befriend" ${named('Добавить')}>${icon('addUser', 18)}<span>Добавить</span></button>`;
}

const row = (entry: ListedPerson): Html =>
  userItem(entry.user, {
    sub: entry.sub,
    buttons: (named) => buttons(entry, named),
    cls: entry.asked && entry.friend === 'incoming' ? 'friends-ask' : '',
  });

/** After an answer the row fades, and disappears with the next lists. */
const answer = (deed: (user: User) => Promise<void>) => async (entry: ListedPerson, button: HTMLElement) =>
  busy(button, async () => {
    await deed(entry.user);
    button.closest('.item')?.classList.add('friends-leave');
  });

/** Adds a card with a title and people. It is hidden while it is empty. The returned function fills it. */
export function peopleCard(
  pane: HTMLElement,
  title: string,
  signal: AbortSignal,
): (entries: readonly ListedPerson[], named?: { title?: string; counted?: boolean }) => void {
  const card = h(html`<section hidden><h2 class="section"><span></span><span></span></h2><div class="list"></div></section>`);
  pane.append(card);
  const rows = new LongList<ListedPerson>($('.list', card)!, {
    key: ({ user }) => user.id,
    row,
    acts: {
      open: ({ user }) => openUser(user.id),
      write: ({ user }) => deeds.write(user),
      call: ({ user }) => deeds.call(user),
      befriend: answer(deeds.befriend),
      drop: answer(deeds.drop),
    },
    height: 68,
    signal,
  });
  const [name, count] = $('.section', card)!.children;
  return (entries, named = {}) => {
    card.hidden = !entries.length;
    name.textContent = named.title ?? title;
    count.textContent = named.counted === false ? '' : String(entries.length);
    rows.show(entries);
  };
}

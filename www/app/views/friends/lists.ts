/*
 * Builds the parts of the tab with friends and with requests. Each part creates its cards once and
 * returns a function that fills them from the lists, so later changes update the same cards. It
 * may be called repeatedly, also when only presence has changed.
 */
import type { FriendLists, Friendship, User } from '#common/types';
import { userStatus } from '#core/people/presence';
import { fill, h, html, none } from '#kit/html';
import { icon } from '#kit/icons';
import { emptyState } from '#kit/states';
import { type ListedPerson, peopleCard } from './people';

/** Updates a part of the tab when the lists or somebody's presence have changed. */
type Show = (lists: FriendLists) => void;

/**
 * The button has no handler here: the tab listens for clicks on "find".
 */
const NO_FRIENDS = emptyState(
  'users',
  'У вас пока нет друзей',
  'Найдите знакомых через поиск или посмотрите рекомендации',
  html`<button type="button" class="btn primary" data-act="find">${icon('search', 20)}Найти друзей</button>`,
);
const NO_REQUESTS = emptyState('addUser', 'Нет заявок', 'Здесь появятся входящие заявки в друзья');

/**
 * The asked mark gives the rows their buttons to decline or cancel.
 */
const requestsOf = (users: readonly User[], friend: Friendship, sub?: string): ListedPerson[] =>
  users.map((user) => ({ user, friend, sub, asked: true }));

export function friends(pane: HTMLElement, signal: AbortSignal): Show {
  const empty = h(html`<div></div>`);
  pane.append(empty);
  const online = peopleCard(pane, 'В сети', signal);
  const others = peopleCard(pane, 'Все друзья', signal);
  return (lists) => {
    const all = lists.friends.map((user): ListedPerson => ({ user, friend: 'friends' }));
    // Presence is read at each call, which is how friends move between the two cards.
    const isOnline = ({ user }: ListedPerson) => !!userStatus(user).online;
    fill(empty, all.length ? none : NO_FRIENDS);
    online(all.filter(isOnline));
    const away = all.filter((entry) => !isOnline(entry));
    // With 5 friends and 2 online, this card holds 3 and is titled as offline. With nobody online,
    // it holds everyone.
    others(away, { title: away.length < all.length ? 'Не в сети' : 'Все друзья' });
  };
}

export function requests(pane: HTMLElement, signal: AbortSignal): Show {
  const empty = h(html`<div></div>`);
  pane.append(empty);
  const incoming = peopleCard(pane, 'Входящие', signal);
  const outgoing = peopleCard(pane, 'Исходящие', signal);
  return (lists) => {
    fill(empty, lists.incoming.length || lists.outgoing.length ? none : NO_REQUESTS);
    incoming(requestsOf(lists.incoming, 'incoming', 'хочет добавить вас в друзья'));
    outgoing(requestsOf(lists.outgoing, 'outgoing'), { counted: false });
  };
}

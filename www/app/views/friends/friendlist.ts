/*
 * Shows the friends of another person as a page of rows that open their profiles. The user's own
 * list leads to the tab instead, and no page is made.
 */
import type { User } from '#common/types';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { isMe } from '#core/state';
import { $, html } from '#kit/html';
import { page } from '#kit/pages';
import { userItem } from '#kit/people';
import { remoteList } from '#kit/remotelist';
import { emptyState } from '#kit/states';
import { openUser } from '#screens';
import { openPart } from './tab';

/** Opens a person's friends. For the user's own, this is the tab. */
export function openFriendList(user: User): void {
  if (isMe(user)) return openPart('friends');
  const { el, signal } = page({ title: `Друзья · ${user.name}`, body: html`<div class="page-body"></div>` });
  remoteList<User>($('.page-body', el)!, {
    // The answer has the shape of the tab's lists, but only friends are used. The signal ties the
    // request to the page.
    load: async () => (await api.get(`/api/friends?user_id=${user.id}`, { as: answers.friendLists, signal })).friends,
    row: (friend) => userItem(friend),
    acts: { open: ({ id }) => openUser(id) },
    empty: emptyState('users', 'Список друзей пуст'),
    signal,
  });
}

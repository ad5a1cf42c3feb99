/*
 * Draws the parts of a profile that tell about its numbers and friends: the row of counts, the
 * notice on a closed profile and the list of mutual friends. They only return markup, and the
 * buttons name their action and target in data attributes.
 */
import { firstWord, fnum, pluralForm } from '#common/format';
import type { UserProfile } from '#common/types';
import { avatar } from '#kit/avatar';
import { each, type Html, html } from '#kit/html';
import { emptyState } from '#kit/states';

/**
 * The keys are also the fields of `stats` and the `data-value` of the buttons, and their order is
 * the order on the page. The words are the forms for one, few and many. A null count is hidden and
 * shows the lock, while a missing one counts as 0. Counts above 1000 take the word for 1000, so
 * 1021 goes with "постов", not "пост".
 */
const COUNTED = {
  friends: ['друг', 'друга', 'друзей'],
  posts: ['пост', 'поста', 'постов'],
  photos: ['фото', 'фото', 'фото'],
  videos: ['видео', 'видео', 'видео'],
  gifts: ['подарок', 'подарка', 'подарков'],
  music: ['трек', 'трека', 'треков'],
} as const;

/** The numbers of posts, friends and so on, each a link. A number that the person hides shows a lock. */
export const numbers = ({ stats }: UserProfile): Html => html`
  <div class="p-stats">${Object.entries(COUNTED).map(([name, [one, few, many]]) => {
    const count = stats?.[name as keyof typeof COUNTED];
    const hidden = count === null;
    return html`<button type="button" data-act="count" data-value="${name}"><b ${hidden && html`aria-label="Скрыто:"`}>${hidden ? '🔒' : fnum(count ?? 0)}</b>${hidden ? many : pluralForm(Math.min(count ?? 0, 1000), one, few, many)}</button>`;
  })}</div>`;

/**
 * Only the first word of the name goes into the sentence.
 */
export const closedNotice = ({ name }: UserProfile): Html =>
  emptyState('lock', 'Закрытый профиль', `Добавьте ${firstWord(name)} в друзья, чтобы видеть посты, фото, музыку и подарки`);

/**
 * A missing list becomes an empty one, and an empty list gives false, so the heading doesn't stand
 * there without friends below it.
 */
export const mutualFriends = ({ mutual = [] }: UserProfile): Html | false =>
  mutual.length > 0 &&
  html`
    <h3 aria-level="2" class="section"><span>Общие друзья</span><span>${mutual.length}</span></h3>
    <div class="p-friends">${each(
      mutual,
      (friend) =>
        html`<button type="button" data-act="person" data-id="${friend.id}">${avatar(friend, 52)}<span class="name">${firstWord(friend.name)}</span></button>`,
    )}</div>`;

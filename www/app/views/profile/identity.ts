/*
 * Builds the markup for the head of a profile. identity() puts together the cover, picture, name,
 * status, bio and facts, while refused() gives a short version for a user whom the owner has
 * blocked. The helpers leave out what the person hasn't filled in, and what is offered depends on
 * whether the profile is the user's own. The code keeps no state and handles no clicks: the
 * buttons name their actions in `data-act`.
 */
import { lastSeen } from '#common/people/lastseen';
import type { UserProfile } from '#common/types';
import { cover } from '#components/cover';
import { levelBadge } from '#components/level';
import { avatarWithVideo, themeGrad } from '#components/profilelook';
import { birthdayText } from '#core/people/birthday';
import { avatar } from '#kit/avatar';
import { type Html, html, none } from '#kit/html';
import { icon } from '#kit/icons';
import { nameHtml, vb } from '#kit/names';
import { richText } from '#kit/richtext';
import type { Profile } from './profile';

const SIZE = 112;

/**
 * A video goes before a still picture. When cover() gives nothing, a plain ground is drawn, with
 * the theme's gradient if there is one.
 */
function backdrop({ cover_video, cover: picture, profile_theme }: UserProfile): Html {
  const gradient = themeGrad(profile_theme, 160);
  return cover(cover_video || picture) ?? html`<div class="p-cover p-ground" ${gradient && html`style="background:${gradient}"`}></div>`;
}

/** The accessible name of the picture's button; empty when a tap does nothing. */
function pictureLabel({ own, user }: Profile): string {
  // The order decides the label: the user's own profile and own bot get a button even without a
  // picture, because a tap there edits. For anybody else a picture must exist, since a tap opens
  // it.
  if (own) return 'Изменить фото';
  if (user.my_bot) return 'Изменить бота';
  return user.avatar ? 'Открыть фото' : '';
}

/**
 * Without a label the face is a plain span instead of a button, so the keyboard doesn't stop at
 * something that does nothing. The label is hidden text for screen readers.
 */
function picture(profile: Profile): Html {
  const { user } = profile;
  // A bot isn't shown as online, even if `user.online` is set.
  const drawn = avatarWithVideo(user, SIZE, user.avatar_video, { online: !!user.online && !user.is_bot, theme: user.profile_theme });
  const label = pictureLabel(profile);
  return label
    ? html`<button type="button" class="p-face" data-act="avatar"><span class="unseen">${label}</span>${drawn}</button>`
    : html`<span class="p-face">${drawn}</span>`;
}

/**
 * The return type is so wide because `&&` hands on an empty or missing username as it is; no
 * button is drawn then.
 */
const copyName = ({ username }: UserProfile): Html | '' | null | undefined =>
  username && html`<button type="button" data-act="copy" title="Скопировать">@${username} ${icon('copy', 16)}</button>`;

function about({ own, user }: Profile): Html {
  // The bio wins; a bot's description is used only if the bio is empty. With neither, the owner
  // sees an invitation to write and others see nothing.
  const text = user.bio || (user.is_bot && user.bot_description);
  if (text) return html`<p class="p-bio">${richText(text)}</p>`;
  return own ? html`<button type="button" class="p-tell" data-act="edit">Расскажите о себе…</button>` : none;
}

/**
 * `!!` makes the condition a real boolean, so an empty city can't become the result. On the day
 * itself the greeting takes the place of the date.
 */
const facts = ({ city, birthday, bday_today }: UserProfile): Html | false =>
  !!(city || birthday || bday_today) &&
  html`<p class="p-facts">
    ${city && html`<span>${icon('location', 16)}${city}</span>`}
    ${bday_today ? html`<span class="today">🎂 Сегодня день рождения!</span>` : birthday && html`<span>🎂 ${birthdayText(birthday)}</span>`}
  </p>`;

/** The head of the profile: cover, picture, name and details. */
export function identity(profile: Profile): Html {
  const { own, user } = profile;
  // For a contact, `name` may be the label that the user chose. With `name` "Коллега" and
  // `real_name` "Анна" an extra line shows "Анна"; if both are the same, the line is left out.
  const { name, real_name, contact, is_bot } = user;
  return html`
    ${backdrop(user)}
    ${own && html`<button type="button" class="icon-btn p-camera" data-act="cover" aria-label="Изменить обложку">${icon('camera')}</button>`}
    <div class="p-who">
      ${picture(profile)}
      <h2>${nameHtml(user)}${vb(user)}${is_bot && html`<span class="tag">бот</span>`}${levelBadge(user.bot_level)}</h2>
      ${contact && real_name && real_name !== name && html`<p>${icon('userEdit', 16)} в контактах · ${real_name}</p>`}
      <p>${copyName(user)}${!own && html`${user.username && ' · '}<span class="${user.online && 'online'}">${lastSeen(user)}</span>`}</p>
      ${about(profile)}${facts(user)}
    </div>`;
}

/** The head of a profile whose owner has blocked the user. */
export const refused = ({ user }: Profile): Html => html`
  <div class="p-cover"></div>
  <div class="p-who">
    <span class="p-face">${avatar({ ...user, frame: null, avatar_video: null }, 124)}</span>
    <h2>${user.name}</h2>${user.username && html`<p>@${user.username}</p>`}
    <p>Пользователь ограничил доступ к своему профилю</p>
  </div>
  <button type="button" class="btn wide" data-act="report">${icon('flag', 20)}Пожаловаться</button>`;

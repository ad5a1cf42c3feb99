/*
 * Draws the row of quick buttons on a profile. cellsOf() picks one list of cells by who is being
 * looked at, and cells() turns that list into buttons. No click is handled here: each button
 * carries its action's name in `data-act` for a listener elsewhere.
 */
import type { Friendship } from '#common/types';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import type { Profile } from './profile';

/** A tile for a frequent action: its name, icon and label. */
type Cell = [act: string, sign: IconName, label: string, look?: 'primary' | 'soft'];

/**
 * The three states share the act `friend`, so its handler can't tell them apart by the button's
 * name and has to look at the person's state.
 */
const FRIEND: Record<Friendship, Cell> = {
  friends: ['friend', 'userCheck', 'Друзья'],
  incoming: ['friend', 'addUser', 'Принять', 'soft'],
  outgoing: ['friend', 'clock', 'Заявка'],
};

const forSelf = (): Cell[] => [
  ['edit', 'edit', 'Изменить'],
  ['post', 'plus', 'Пост', 'primary'],
  ['style', 'palette', 'Стиль'],
  ['share', 'share', 'Ссылка'],
];

/**
 * One cell is primary: "Открыть" if the bot's menu is a web app, otherwise the chat. Conditions
 * that fail leave a false in the list, which cells() drops.
 */
function forBot({ user }: Profile): (Cell | false)[] {
  const app = user.bot_menu?.type === 'web_app';
  return [
    app && ['webapp', 'globe', 'Открыть', 'primary'],
    ['msg', 'chat', 'Чат', app ? undefined : 'primary'],
    !!user.my_bot && ['editbot', 'edit', 'Изменить'],
    ['togroup', 'users', 'В группу'],
    ['tochannel', 'megaphone', 'В канал'],
  ];
}

/** For a blocked person, nothing else works until they are unblocked. */
const forBlocked = (): Cell[] => [
  ['msg', 'chat', 'Чат', 'primary'],
  ['block', 'unlock', 'Разблокировать', 'soft'],
];

/**
 * Without a friendship `user.friend` has no entry in FRIEND, whatever the cast says, and `??` puts
 * the button for adding in its place.
 */
function forPerson({ user }: Profile): (Cell | false)[] {
  return [
    ['msg', 'chat', 'Чат', 'primary'],
    FRIEND[user.friend as Friendship] ?? ['friend', 'addUser', 'Добавить', 'soft'],
    ['gift', 'gift', 'Подарок'],
    ['call', 'phone', 'Звонок'],
    ['vcall', 'video', 'Видео'],
  ];
}

/**
 * The order matters. The block is checked before `is_bot`, so a blocked bot also gets the button
 * for unblocking instead of the bot's row.
 */
function cellsOf(profile: Profile): (Cell | false)[] {
  if (profile.own) return forSelf();
  if (profile.user.i_blocked) return forBlocked();
  return profile.user.is_bot ? forBot(profile) : forPerson(profile);
}

export function cells(profile: Profile): Html {
  return html`<div class="qa-row">${cellsOf(profile)
    .filter((cell) => !!cell)
    .map(
      ([act, sign, label, look]) => html`<button type="button" class="qa ${look}" data-act="${act}">${icon(sign)}${label}</button>`,
    )}</div>`;
}

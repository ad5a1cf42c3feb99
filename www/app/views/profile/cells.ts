import type { Friendship } from '#core/types';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { addBotToChat, isReady, openWebApp, startCall } from '#screens';
import type { Profile } from './profile';

/** What is done most, as a row of tiles: the name of the act, its sign and its word. */
type Cell = [act: string, sign: IconName, label: string, look?: 'primary' | 'soft'];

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

function forBot({ user }: Profile): (Cell | false)[] {
  const app = user.bot_menu?.type === 'web_app' && isReady(openWebApp);
  return [
    app && ['webapp', 'globe', 'Открыть', 'primary'],
    ['msg', 'chat', 'Чат', app ? undefined : 'primary'],
    !!user.my_bot && ['editbot', 'edit', 'Изменить'],
    isReady(addBotToChat) && ['togroup', 'users', 'В группу'],
    isReady(addBotToChat) && ['tochannel', 'megaphone', 'В канал'],
  ];
}

function forPerson({ user }: Profile): (Cell | false)[] {
  const chat: Cell = ['msg', 'chat', 'Чат', 'primary'];
  // Nothing else works between them until then.
  if (user.i_blocked) return [chat, ['block', 'unlock', 'Разблокировать', 'soft']];
  return [
    chat,
    FRIEND[user.friend as Friendship] ?? ['friend', 'addUser', 'Добавить', 'soft'],
    ['gift', 'gift', 'Подарок'],
    isReady(startCall) && ['call', 'phone', 'Звонок'],
    isReady(startCall) && ['vcall', 'video', 'Видео'],
  ];
}

export function cells(profile: Profile): Html {
  const found = profile.own ? forSelf() : profile.user.is_bot ? forBot(profile) : forPerson(profile);
  return html`<div class="qa-row">${found
    .filter((cell) => !!cell)
    .map(
      ([act, sign, label, look]) => html`<button type="button" class="qa ${look}" data-act="${act}">${icon(sign)}${label}</button>`,
    )}</div>`;
}

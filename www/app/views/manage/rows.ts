/*
 * Builds the HTML of the settings page from a chat's record and two counts, with no requests and
 * no state of its own. settingsOf puts the cards in order and chooses them by the chat's type,
 * whether it is a server, and the user's role. Each row carries an act name that page.ts uses to
 * find its handler, so the names must agree in both places. The switches must also read a missing
 * value the same way as the handlers there do.
 */
import { kindName } from '#common/chats/kindname';
import { bareLink } from '#common/format';
import { fmt } from '#common/money';
import type { Chat } from '#common/types';
import { SITE } from '#core/net/servers';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import type { IconName } from '#kit/icons';
import { vb } from '#kit/names';
import { row, switchRow, type Tint } from '#kit/rows';

/**
 * These numbers are counted apart from the chat's record. A 0 can also mean that they haven't
 * arrived yet, and both cases look the same in a row.
 */
export interface Counts {
  admins: number;
  bans: number;
}

/** Values in seconds. */
export const SLOW: [seconds: number, label: string][] = [
  [0, 'Выкл.'],
  [10, '10 с'],
  [30, '30 с'],
  [60, '1 мин'],
  [300, '5 мин'],
  [900, '15 мин'],
  [3600, '1 час'],
];

/**
 * A value outside the table is shown in plain seconds: 60 gives "1 мин", 45 gives "45 с", and a
 * missing value counts as 0 and gives "Выкл.".
 */
const slowness = (seconds = 0): string => SLOW.find(([known]) => known === seconds)?.[1] ?? `${seconds} с`;

/** The number at the end of a row; empty for 0. */
const count = (n: number | undefined): string => (n ? fmt(n) : '');

/** The web address of a public channel. */
export const webPage = ({ username }: Chat): string => `${SITE}/@${username}`;

/**
 * When all its rows are false the card is false too, so no empty box appears.
 */
const card = (...rows: (Html | false)[]): Html | false => rows.some((one) => one) && html`<div class="list">${rows}</div>`;

/**
 * The act becomes the row's name for its handler. An omitted value leaves the end of the row
 * blank.
 */
const lead = (act: string, label: string, icon: IconName, tint: Tint, value = ''): Html => row(act, label, { icon, tint, value });

/** "Частная" or "Публичная", in the gender of the chat's kind. */
const access = ({ type, server, username }: Chat): string =>
  `${username ? 'Публичн' : 'Частн'}${server || type === 'channel' ? 'ый' : 'ая'}`;

/**
 * A private group with three requests to join gives "Частная · заявок: 3"; with none, the second
 * part is left out.
 */
const links = (chat: Chat): string => `${access(chat)}${chat.join_requests ? ` · заявок: ${chat.join_requests}` : ''}`;

const top = (chat: Chat): Html => html`
  <button type="button" class="manage-top" data-act="edit">
    ${avatar(chat, 74)}
    <b><span>${chat.title}</span>${vb(chat)}</b>
    <small>${chat.username ? `@${chat.username}` : `${access(chat)} ${kindName(chat).what}`}</small>
    <small>Изменить</small>
  </button>`;

/**
 * Both switches are on unless the field is exactly false. A plain truth test would show them as
 * off for a record that lacks the fields, while the handlers in page.ts take those as on.
 */
const ofServer = ({ website, voice_sounds, change_nick }: Chat): Html | false =>
  card(
    lead('channels', 'Каналы и категории', 'hash', 'grey'),
    lead('website', 'Сайт сервера', 'globe', 'cyan', bareLink(website ?? '') || 'Не задан'),
    switchRow('vsounds', 'Звуки в голосовых', voice_sounds !== false, {
      icon: 'speaker',
      tint: 'pink',
      sub: 'Звук, когда кто-то заходит в канал или выходит',
    }),
    switchRow('nicks', 'Свой ник на сервере', change_nick !== false, {
      icon: 'userEdit',
      tint: 'violet',
      sub: 'Участники могут менять себе ник',
    }),
  );

/**
 * A server gets only the first two rows, since the voice room and the topics are offered to plain
 * groups alone. Those two switches treat a missing value as off.
 */
const ofGroup = ({ server, slow_mode, voice_room, forum }: Chat): Html | false =>
  card(
    lead('perms', 'Разрешения', 'key', 'orange'),
    lead('slow', 'Медленный режим', 'timer', 'grey', slowness(slow_mode)),
    !server &&
      switchRow('room', 'Голосовая комната', !!voice_room, { icon: 'headphones', tint: 'green', sub: 'Постоянный голосовой канал' }),
    !server &&
      switchRow('forum', 'Темы', !!forum, {
        icon: 'chat',
        tint: 'cyan',
        sub: 'Отдельные ветки обсуждений внутри группы, как форум',
      }),
  );

function ofChannel(chat: Chat): Html {
  const { sub_price, username, web_preview } = chat;
  // Only a channel with a username and no price can have its posts on the web. Setting a price
  // therefore takes away both the switch and the button, whatever web_preview says.
  const open = !!username && !sub_price;
  // Turning the preview off removes the button below but keeps the switch, so that it can be
  // turned on again.
  const shown = web_preview !== false;
  // Used only when `open` holds, so the address that is shown has a username in it.
  const about = `Страница ${bareLink(webPage(chat))} видна без входа и в поиске Яндекса и Google`;
  return html`
    ${card(
      lead('paid', 'Платная подписка', 'crown', 'orange', sub_price ? `${fmt(sub_price)} ₽/мес` : 'Выкл.'),
      open && switchRow('webprev', 'Посты в интернете', shown, { icon: 'globe', tint: 'blue', sub: about }),
    )}
    ${open && shown && html`<button type="button" class="btn soft wide manage-web" data-act="webopen">Открыть страницу канала</button>`}`;
}

/** All settings of a chat. The service decides who may change which. */
export function settingsOf(chat: Chat, counts: Counts): Html {
  // A server that isn't a channel gets two cards, ofServer and then ofGroup, while a plain group
  // gets only the second. The role affects just the last two cards, for handing over and deleting,
  // which appear for the owner alone.
  const { type, server, role, level, roles, members_count } = chat;
  const channel = type === 'channel';
  return html`
    ${top(chat)}
    ${card(lead('edit', 'Название, описание, фото', 'edit', 'blue'), lead('link', 'Тип и ссылки', 'link', 'cyan', links(chat)))}
    ${card(
      lead('admins', 'Администраторы', 'admin', 'violet', count(counts.admins)),
      lead('roles', 'Роли', 'star', 'orange', count(roles?.length)),
      lead('members', channel ? 'Подписчики' : 'Участники', 'users', 'green', count(members_count)),
      lead('bots', 'Боты', 'bot', 'blue'),
      lead('bans', 'Чёрный список', 'ban', 'red', count(counts.bans)),
    )}
    ${server && ofServer(chat)}
    ${channel ? ofChannel(chat) : ofGroup(chat)}
    ${card(
      lead('boost', 'Уровень и оформление', 'bolt', 'orange', level ? `Ур. ${level}` : 'Нет'),
      lead('give', 'Провести розыгрыш', 'gift', 'pink'),
      lead('stats', 'Статистика', 'poll', 'blue'),
    )}
    ${role === 'owner' && card(lead('owner', 'Передать или продать', 'crown', 'orange'))}
    ${role === 'owner' && card(row('delete', `Удалить ${kindName(chat).whom}`, { icon: 'trash', tint: 'red', danger: true }))}`;
}

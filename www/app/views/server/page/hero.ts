/*
 * Redraws three parts of a server's page from the chat and the server's record: the head, the
 * banner block and the row of chips. It may run before the record has loaded: what depends on
 * `data` is then left out, and the rest is drawn from the chat alone. Buttons carry just an action
 * name in `data-act`; no handler is attached here.
 */
import { pluralForm } from '#common/format';
import { fmt } from '#common/money';
import type { ServerData } from '#common/records/server';
import { cover } from '#components/cover';
import { avatar } from '#kit/avatar';
import { $, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { vb } from '#kit/names';
import { redraw } from '#kit/redraw';
import type { ServerView } from './view';

const button = (act: string, sign: IconName, label: string): Html =>
  html`<button class="icon-btn" data-act="${act}" title="${label}" aria-label="${label}">${icon(sign)}</button>`;

/**
 * A null sign means no icon, `more` follows the label, and an empty title writes no attribute.
 */
const pill = (act: string, sign: IconName | null, label: string, more: Html | false = false, cls = '', title = ''): Html =>
  html`<button class="chip ${cls}" data-act="${act}" ${title && html`title="${title}"`}>${sign && icon(sign, 20)}${label}${more}</button>`;

/**
 * The number is formatted apart from its noun, so pluralForm supplies just the word: 2 takes
 * «участника», 5 takes «участников».
 */
const counters = ({ online, members_count: count }: ServerData): Html => html`
  <p class="srv-count">
    <span><i></i>${fmt(online)} в сети</span>
    <span>${fmt(count)} ${pluralForm(count, 'участник', 'участника', 'участников')}</span>
  </p>`;

/**
 * A live event gets a chip of its own before the usual one, with the same action. `!!` turns a
 * count of 0 into false, so no badge is drawn.
 */
const events = ({ events: { count, live } }: ServerData): Html => html`
    ${live && pill('events', null, `Идёт: ${live.title}`, false, 'now')}
    ${pill('events', 'calendar', 'События', !!count && html`<span class="badge">${count}</span>`)}`;

/** Draws the head of the page, and the part above the channels. */
export function drawHero({ chat, data, el, hero }: ServerView): void {
  el.ariaLabel = chat.title;
  redraw(
    $('.page-head', el)!,
    html`
      <button class="icon-btn" data-back aria-label="Назад">${icon('back')}</button>
      <h1><button class="srv-name" data-act="menu"><span class="name">${chat.title}</span>${icon('select', 20)}</button></h1>
      ${data?.can_channels && button('addChannel', 'plus', 'Создать канал')}${button('invite', 'addUser', 'Пригласить')}`,
  );
  // The hero must already have its two children. `& 7` keeps the class between g0 and g7: colour
  // 10 gives g2, and a missing colour gives g0, because NaN & 7 is 0.
  redraw(
    hero.children[0],
    html`
      <div class="srv-banner g${Number(chat.color) & 7}">${cover(chat.banner)}</div>
      <button class="srv-face" data-act="about"><span class="unseen">О сервере</span>${avatar(chat, 64)}</button>
      <h2><span class="name">${chat.title}</span>${vb(chat)}</h2>
      ${data && counters(data)}${chat.description && html`<p class="srv-about">${chat.description}</p>`}`,
  );
  // The mute chip shows the present state, not what a press would do.
  redraw(
    hero.children[1],
    html`
      ${pill('invite', 'addUser', 'Пригласить')}${data && events(data)}
      ${data?.rules && pill('rules', 'flag', 'Правила')}
      ${pill('members', 'users', 'Участники')}
      ${data?.can_manage && pill('settings', 'settings', 'Настройки')}
      ${pill('mute', chat.muted ? 'bellOff' : 'bell', chat.muted ? 'Без звука' : 'Звук', false, '', 'Уведомления')}
      ${chat.website && pill('site', 'globe', 'Сайт')}${pill('nick', 'userEdit', 'Мой ник')}`,
  );
}

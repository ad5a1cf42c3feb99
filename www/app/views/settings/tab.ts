/*
 * Draws the main settings tab: the user's own rows, the ways to set up the app, and the rest.
 * Three functions build these parts from the user's record, the balance, the count of requests and
 * the update flag, and drawTab puts them on the page one frame after another. Events then redraw
 * the rows that are already there. The list of accounts is fetched separately and put into its own
 * box in the first part, so the later parts wait for it briefly.
 */
import { dayMonth } from '#common/format';
import { coins } from '#common/money';
import type { Me } from '#common/types';
import { balance, refreshBalance } from '#core/account/wallet';
import { api } from '#core/api';
import { afterFrame, ignore, latest, sleep } from '#core/async';
import { bus } from '#core/bus';
import { APP_VER } from '#core/device/version';
import type { Events } from '#core/events';
import { inApp } from '#core/platform';
import { state } from '#core/state';
import { onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { $, $$, fill, type Html, html } from '#kit/html';
import { nameHtml, vb } from '#kit/names';
import { redraw } from '#kit/redraw';
import { keepStill } from '#kit/steady';
import { accountsBlock } from '#screens';
import { lead, leadsTo, listOf } from './leads';
import { outdated } from './start';
import './settings.css';

/** The number of requests that wait for the staff. */
let requests = 0;

const mark = (text: string): Html => html`<span class="tag set-mark">${text}</span>`;

/**
 * The date needs both an active subscription and a known end; otherwise the row carries the label
 * for something new.
 */
const premiumUntil = (me: Me): string | Html => (me.premium && me.premium_until ? `до ${dayMonth(me.premium_until)}` : mark('Новое'));

/**
 * A balance of 0 is shown, while null leaves the value out. The staff row is for administrators
 * and staff alike, but the badge is for administrators only, and not for a count of 0. The
 * accounts box is empty in this template because drawAll fills it, and is marked with data-keep.
 */
const own = (me: Me): Html => html`
  ${listOf(
    lead('profile', html`<span class="line set-name">${nameHtml(me, 'name')}${vb(me)}</span>`, {
      picture: avatar(me, 62),
      sub: `@${me.username}`,
    }),
  )}
  ${
    (me.is_admin || me.staff_role) &&
    listOf(
      lead('admin', 'Панель админи\u00ADстратора', {
        icon: 'admin',
        tint: 'grey',
        sub: 'Пользователи, жалобы, выводы, обновления',
        value: !!me.is_admin && !!requests && html`<span class="badge danger">${requests}</span>`,
      }),
    )
  }
  ${listOf(
    lead('wallet', 'Кошелёк', { icon: 'wallet', tint: 'green', value: balance !== null && coins(balance) }),
    lead('premium', 'Vantiro Premium', { icon: 'crown', tint: 'orange', value: premiumUntil(me) }),
    lead('boosts', 'Мои голоса', { icon: 'bolt', tint: 'violet' }),
  )}
  ${!me.verified && listOf(lead('verify', 'Верификация', { icon: 'verified', tint: 'blue' }))}
  <div class="set-accounts" data-keep></div>`;

/** With a soft hyphen, since the word is too long for one line with the largest letters. */
const PRIVACY = 'Конфиден\u00ADциальность';

const ways = (me: Me): Html => html`
  ${listOf(
    lead('privacy', PRIVACY, { icon: 'lock', tint: 'blue' }),
    lead('security', 'Безопасность', { icon: 'shield', tint: 'green', sub: !me.email_verified && 'Привяжите почту' }),
    lead('notify', 'Уведомления и звуки', { icon: 'bell', tint: 'red' }),
    lead('chatset', 'Настройка чатов', { icon: 'chatSettings', tint: 'cyan' }),
    lead('storage', 'Память', { icon: 'data', tint: 'violet' }),
    lead('a11y', 'Доступность и трафик', { icon: 'textSize', tint: 'blue', sub: 'Размер шрифта, экономия трафика' }),
    lead('proxy', 'Прокси и зеркала', { icon: 'globe', tint: 'grey', sub: 'Если мессенджер заблокирован' }),
  )}`;

/**
 * The row for installing the app appears only in a plain browser. The imported outdated flag is a
 * live binding, so each drawing sees its current value.
 */
const others = (): Html => html`
  ${listOf(lead('music', 'Музыка', { icon: 'musicFill', tint: 'pink' }), lead('bots', 'Мои боты', { icon: 'bot', tint: 'cyan' }))}
  ${listOf(
    !inApp &&
      !window.QuorvexNative &&
      lead('apps', 'Установить приложение', { icon: 'download', tint: 'orange', sub: 'На телефон и компьютер' }),
    lead('invite', 'Пригласить друзей', { icon: 'addUser', tint: 'green', sub: 'QR-код и ссылка на Vantiro' }),
    lead('import', 'Импорт чатов', { icon: 'import', tint: 'blue', sub: 'Из Telegram и WhatsApp' }),
    lead('support', 'Поддержка', { icon: 'chat', tint: 'violet', sub: 'Задайте вопрос команде Vantiro' }),
    lead('bug', 'Нашли баг?', { icon: 'flag', tint: 'red' }),
    lead('about', 'О приложении', { icon: 'info', tint: 'grey', value: outdated ? mark('Обновление') : APP_VER }),
    lead('logout', 'Выйти', { icon: 'logout', tint: 'red', danger: true }),
  )}
  <p class="note set-version">Vantiro ${APP_VER}</p>`;

/**
 * The answer is announced on the bus instead of being stored here; the listener in drawTab adds up
 * the numbers. Users who are not administrators cause no request. A failed request rejects, and
 * the caller has to handle that.
 */
async function countRequests(): Promise<void> {
  if (!state.me?.is_admin) return;
  bus.emit('admin:counts', await api.get<Events['admin:counts']>('/api/admin/stats'));
}

/**
 * This is the order on the screen as well as the order of drawing. The part with the accounts box
 * must stay first, because drawAll looks for that box when only one part has been drawn.
 */
const PARTS = [own, ways, others];

export function drawTab(tab: HTMLElement): void {
  fill(tab, html`<header class="topbar"><h1>Настройки</h1></header><div class="pad set-tab"></div>`);
  const box = $('.set-tab', tab)!;
  const begin = latest();

  /** The row whose page is open beside the list. */
  let opened: string | undefined;
  // Within drawTab this name hides the label function above. It runs after each drawing too, since
  // the templates know nothing of the open page. Null removes the attribute from the other rows.
  const mark = () => {
    for (const row of $$(':scope > .list > .item', box)) row.ariaCurrent = row.dataset.act === opened ? 'page' : null;
  };
  // One more part is drawn in each frame: all at once would delay the tab on a slow phone.
  let parts = 1;
  const draw = () => {
    const { me } = state;
    if (me) redraw(box, html`${PARTS.slice(0, parts).map((part) => part(me))}`);
    mark();
  };
  const drawAll = async () => {
    draw();
    // Taken before the wait: if another drawAll starts while the accounts are being fetched, the
    // older answer is dropped instead of replacing the newer one.
    const current = begin();
    const accounts = await accountsBlock();
    const place = $('.set-accounts', box)!;
    // Equal accounts are left in place, so nothing on the screen is replaced needlessly. Otherwise
    // the element after the box is handed to keepStill, as a list of another height would move it.
    if (current() && !place.firstChild?.isEqualNode(accounts)) keepStill([place.nextElementSibling], () => place.replaceChildren(accounts));
  };
  onActs(
    box,
    leadsTo((name, { signal }) => {
      opened = name;
      mark();
      signal.addEventListener('abort', () => {
        // The next page may open before the last one ends. If 'notify' is already open when the
        // signal of 'privacy' aborts, the mark must stay on 'notify'.
        if (opened === name) opened = undefined;
        mark();
      });
    }),
  );
  // A change of the user fetches the accounts again; the three events below only need the rows
  // redrawn.
  bus.on('me:changed', drawAll);
  bus.on('wallet:balance', draw);
  bus.on('update:available', draw);
  bus.on('admin:counts', ({ withdrawals = 0, verifications = 0, reports = 0, bugs = 0 }) => {
    // A count that is left out is 0: two withdrawals and three reports alone give 5.
    requests = withdrawals + verifications + reports + bugs;
    draw();
  });
  // After a failure, the last number stays.
  const count = () => countRequests().catch(ignore);
  bus.on('tab:show', (shown) => shown === 'settings' && void count());
  void count();
  const accounts = drawAll();
  void refreshBalance();
  const goOn = async () => {
    // The accounts stand above the other rows, and would push them down when they come later.
    await Promise.race([accounts, sleep(300)]);
    // Starting from 1, two more frames complete the three parts. The number stays at 3 afterwards,
    // so each later redraw covers the whole tab.
    while (parts < PARTS.length) {
      await afterFrame();
      parts++;
      draw();
    }
  };
  void goOn();
}

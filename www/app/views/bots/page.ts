/*
 * Shows the user's bots with the ways to create one, open one or read the documentation. The
 * answer of one request is turned into HTML and redrawn inside a body element that stays the same,
 * so the actions bound to that element keep working after each reload. Reloads come from two
 * sources: events on the bus, and the callback handed to the pages for creating and editing.
 */
import type { Bot, MyBots } from '#common/records/bots';
import { hero } from '#components/hero';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { each, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { vb } from '#kit/names';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { facts, row } from '#kit/rows';
import { openDevDocs } from '#screens';
import { checkMyBots } from './answers';
import { botPage } from './bot';
import { createBot } from './create';
import { openDocs } from './docs';
import { usersText } from './users';
import './bots.css';

/**
 * The position feeds a style variable and is capped at 12, so row 30 gets the same value as row
 * 12.
 */
const botRow = (bot: Bot, at: number): Html =>
  row('bot', html`<span class="line"><b class="name">${bot.name}</b>${vb(bot)}</span>`, {
    id: bot.id,
    picture: html`<span class="bot-enters" style="--i:${Math.min(at, 12)}">${avatar(bot, 46)}</span>`,
    sub: facts(`@${bot.username}`, usersText(bot.users)),
  });

/**
 * The count and the limit appear only when there are bots; otherwise a note takes the place of the
 * list.
 */
const content = ({ bots, limit }: MyBots): Html => html`
  ${hero('bot', 'orange', 'Создавайте ботов, настраивайте команды и webhook — всё здесь, без отдельных чатов.', 'Ваши боты')}
  <button type="button" class="btn primary bot-new" data-act="create">${icon('plus', 20)}Создать бота</button>
  ${
    bots.length
      ? html`<h2 class="section">Боты<span>${bots.length} из ${limit}</span></h2><div class="list">${each(bots, botRow)}</div>`
      : html`<p class="note bot-none">У вас пока нет ботов. Бот может отвечать на команды, принимать оплату и присылать уведомления.</p>`
  }
  <div class="list">
    ${row('scripts', 'Справка по скриптам', { icon: 'info', tint: 'blue', sub: 'Модули, файлы, сайт и API бота, терминал' })}
    ${row('docs', 'Документация Bot API', { icon: 'code', tint: 'violet', sub: 'Как написать своего бота' })}
  </div>`;

/** The list of the user's bots. */
export function myBotsPage(): void {
  const body = h(html`<div class="page-body bots-page"></div>`);
  const { signal } = page({ title: 'Мои боты', body });
  const list = remote<MyBots>(body, {
    load: () => api.get('/api/mybots', { as: checkMyBots, signal }),
    draw: (answer) => redraw(body, content(answer)),
    waits: html`<span class="spin"></span>`,
    signal,
  });
  // Drops the promise and takes no arguments, which lets it serve as both an event handler and a
  // callback.
  const reload = () => void list.reload();
  // The page's signal is passed along so that the subscriptions end with it.
  for (const change of ['ws:mybots', 'resync'] as const) bus.on(change, reload, { signal });
  onActs(body, {
    create: () => createBot(reload),
    // Data attributes are strings, so the id is turned back into a number.
    bot: ({ dataset }) => botPage(Number(dataset.id), reload),
    scripts: () => openDevDocs(),
    docs: openDocs,
  });
}

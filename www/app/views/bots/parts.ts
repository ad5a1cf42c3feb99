/*
 * Turns a bot's record into the HTML of its page, without requests, listeners or state of its own.
 * Every control only names its action in data-act, and where needed its subject in data-id, so
 * whoever shows the page has to handle those names. The small builders at the top are shared by
 * the sections, which botParts joins in their final order. Two flags from the caller vary the
 * result: fresh adds a greeting for a new bot, and shown decides whether the token appears in full
 * or masked.
 */
import { fmt } from '#common/money';
import type { Bot } from '#common/records/bots';
import type { BotCommand } from '#common/types';
import { facePick } from '#components/facepick';
import { mediaUrl } from '#core/address';
import { SERVER } from '#core/net/servers';
import { each, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { row, switchRow } from '#kit/rows';
import '#components/cover';
import { usersText } from './users';

/** A token with most of its secret hidden. */
export function masked(token: string): string {
  const colon = token.indexOf(':');
  // Without a colon the index is -1 and this is the whole token, but the check below then returns
  // only dots.
  const secret = token.slice(colon + 1);
  // The number of dots is fixed, so it says nothing about the length of the secret.
  const dots = '•'.repeat(12);
  // Four characters of the secret stay visible at each end, which is why it needs at least nine:
  // with eight, nothing would be hidden. For "7:abcdefghij" the colon is at 1, so the result is
  // "7:abcd", the dots and "ghij".
  return colon < 0 || secret.length < 9 ? dots : `${token.slice(0, colon + 5)}${dots}${token.slice(-4)}`;
}

/**
 * The button shows only an icon, so its label is given twice, for screen readers and as a tooltip.
 * The last argument takes further attributes, such as data-id or disabled, and by default adds
 * none.
 */
const tool = (act: string, name: IconName, label: string, more: Html | false = false): Html =>
  html`<button type="button" class="icon-btn" data-act="${act}" aria-label="${label}" title="${label}" ${more}>${icon(name, 20)}</button>`;

/**
 * Marks a missing value with its own class, so that a placeholder can be told from text the user
 * has entered.
 */
const unset = (text: string): Html => html`<span class="bot-unset">${text}</span>`;

/** The row of an editable text, with a small label above. */
const textRow = (key: string, label: string, value: string, none = 'Не задано'): Html => html`
  <button type="button" class="item bot-text" data-act="field" data-id="${key}">
    <span class="grow"><small>${label}</small>${value ? html`<span>${value}</span>` : unset(none)}</span>${icon('chevron', 20)}
  </button>`;

/**
 * The picture and the button that removes it depend on a cover being set, while the button that
 * sets one is there in both cases and only changes its wording. The queue is compared with 0 so
 * that an empty one gives false and its text is left out.
 */
const top = ({ cover, avatar, color, name, username, users, pending_updates }: Bot): Html => html`
  <div class="bot-cover">
    ${cover && html`<img src="${mediaUrl(cover)}" alt="">`}
    <div>
      <button type="button" class="chip" data-act="cover">${icon('camera', 20)}${cover ? 'Сменить шапку' : 'Добавить шапку'}</button>
      ${cover && tool('uncover', 'trash', 'Убрать шапку')}
    </div>
  </div>
  <div class="p-who bot-who">
    ${facePick({ name, avatar, color })}
    <h2>${name}</h2><p>@${username}</p>
    <p>${usersText(users)}${pending_updates > 0 && ` · ${fmt(pending_updates)} в очереди`}</p>
  </div>
  <button type="button" class="btn primary wide" data-act="chat">Открыть чат с ботом</button>`;

/**
 * The buttons carry the command's name and not its position, because the list may have changed by
 * the time one is pressed. The first row has nothing above it, so its raise button is disabled.
 */
const commandRow = ({ command, description }: BotCommand, at: number): Html => html`
  <div class="item">
    <span class="grow"><span class="bot-mono">/${command}</span><small>${description}</small></span>
    ${tool('raise', 'down', `Поднять /${command}`, html`data-id="${command}" ${!at && html`disabled`}`)}
    ${tool('drop', 'trash', `Удалить /${command}`, html`data-id="${command}"`)}
  </div>`;

/**
 * Without a menu the first row says that the button lists the commands, and the rows for opening
 * and removing the app are left out. A menu with an empty text falls back to a general word.
 * Trailing slashes are cut from the server's address before the script's path is added, which
 * would otherwise begin with a double slash.
 */
const menuPart = ({ menu, site }: Bot): Html => html`
  <h2 class="section">Мини-приложение и кнопка «Меню»</h2>
  <div class="list">
    ${row('menu', menu ? `${menu.text || 'Открыть'} → ${menu.web_app.url}` : unset('«Меню» — список команд'), { sub: 'Кнопка слева от поля ввода в чате с ботом' })}
    ${menu && row('app', 'Открыть приложение', { icon: 'apps', tint: 'orange' })}
    ${menu && row('unmenu', 'Убрать приложение из меню', { icon: 'trash', tint: 'red', danger: true })}
  </div>
  <p class="note">
    Мини-приложение — сайт, который открывается внутри Vantiro поверх чата и сразу знает пользователя.
    Подключите скрипт <span class="bot-mono">${(SERVER || location.origin).replace(/\/+$/, '')}/js/web-app.js</span>
    ${site && html`<br>Сайт можно положить прямо в папку public/ бота: <span class="bot-mono">${site}</span>`}
  </p>`;

/**
 * The placeholder can be edited only while inline mode is on, so its row comes and goes with the
 * switch. The example passed as the last argument is shown when no placeholder is set.
 */
const inlinePart = ({ username, inline, inline_placeholder }: Bot): Html => html`
  <h2 class="section">Inline-режим</h2>
  <div class="list">
    ${switchRow('inline', 'Inline-режим', inline, { sub: `Пользователи пишут «@${username} запрос» в любом чате и выбирают результат` })}
    ${inline && textRow('inline_placeholder', 'Подсказка в поле ввода', inline_placeholder, 'Например: Поиск картинок…')}
  </div>`;

/** The parts of a bot's page. Figures and the studio are filled in later by `bot.ts`. */
export const botParts = (bot: Bot, { fresh, shown }: { fresh: boolean; shown: boolean }): Html => html`
  ${top(bot)}
  ${fresh && html`<p class="bot-tip">🎉 Бот готов! Скопируйте токен ниже и подключите его к своему серверу — пример в документации.</p>`}
  <h2 class="section">Токен</h2>
  <div class="list">
    <div class="item bot-token">
      <span class="grow bot-mono">${shown ? bot.token : masked(bot.token)}</span>
      ${tool('show', 'eye', shown ? 'Скрыть' : 'Показать', html`aria-pressed="${shown}"`)}${tool('copy', 'copy', 'Копировать')}
    </div>
  </div>
  <p class="note">Никому не передавайте токен — с ним можно управлять ботом.</p>
  <h2 class="section">Профиль бота</h2>
  <div class="list">
    ${textRow('name', 'Имя', bot.name)}${textRow('description', 'Что умеет бот', bot.description)}${textRow('about', 'О боте (в профиле)', bot.about)}
  </div>
  <h2 class="section">Команды<span>${bot.commands.length}</span></h2>
  <div class="list bot-commands">
    ${each(bot.commands, commandRow)}
    <button type="button" class="item" data-act="add">${icon('plus', 20)}<span class="grow">Добавить команду</span></button>
  </div>
  ${menuPart(bot)}${inlinePart(bot)}
  <h2 class="section">Аудитория</h2>
  <div class="card bot-stats" data-keep="stats"></div>
  <h2 class="section">Разработка и хостинг</h2>
  <div class="list">
    <button type="button" class="item" data-act="studio">
      <span class="tile green">${icon('code', 20)}</span>
      <span class="grow"><b>Студия разработчика</b><small data-keep="studio">Загрузка…</small><small>Файлы и модули · редактор · терминал · журнал · сайт и API бота</small></span>
      ${icon('chevron', 20)}
    </button>
  </div>
  <p class="note">Пишите бота из многих файлов прямо здесь: модули, JSON, картинки, сайт в папке public/. Бот работает на сервере Vantiro — свой хостинг не нужен.</p>
  <h2 class="section">Webhook</h2>
  <div class="list">
    ${textRow('webhook', 'Адрес, куда приходят обновления', bot.webhook, 'Не задан — используется getUpdates')}
    ${bot.webhook && row('test', 'Проверить webhook', { icon: 'globe', tint: 'blue' })}
  </div>
  <div class="list">
    ${row('token', 'Выпустить новый токен', { icon: 'key', tint: 'grey', sub: 'Старый перестанет работать' })}
    ${row('give', 'Передать бота', { icon: 'users', tint: 'grey', sub: 'Другому пользователю Vantiro' })}
    ${row('delete', 'Удалить бота', { icon: 'trash', tint: 'red', danger: true })}
  </div>
  <button type="button" class="btn wide" data-act="docs">Документация Bot API</button>`;

/*
 * Builds the HTML of the hosting cards: process, addresses and settings, environment variables,
 * and project actions. Nothing here handles events: the buttons carry `data-act` and `data-id`,
 * which the panel that draws the cards maps to actions. The figures come straight from the bot's
 * record, while the settings are passed separately.
 */
import { fsize } from '#common/format';
import type { BotHostInfo } from '#common/records/studio';
import { hostLook } from '#components/hoststatus';
import { each, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { switchRow } from '#kit/rows';

const card = (name: IconName, title: string, body: Html, beside = ''): Html => html`
  <section class="card"><h3 aria-level="2">${icon(name, 20)}${title}${beside && html`<small>${beside}</small>`}</h3>${body}</section>`;

/**
 * `drawn` becomes a second `dd` in the same group, for a picture of the value such as the memory
 * meter. If it is falsy, no second `dd` is built.
 */
const fact = (label: string, value: string | Html, drawn?: Html | null): Html =>
  html`<div><dt>${label}</dt><dd>${value}</dd>${drawn && html`<dd>${drawn}</dd>`}</div>`;

const outOf = (value: string, limit: number): Html => html`${value} <small>из ${fsize(limit)}</small>`;

/** "6 ч 12 мин" */
export function uptime(ms: number): string {
  // Rounding to whole minutes comes before the split, so the remainder can't read 60: 3,599,000 ms
  // becomes 60 minutes and then "1 ч 0 мин".
  const minutes = Math.round(ms / 60_000);
  return minutes < 60 ? `${minutes} мин` : `${Math.floor(minutes / 60)} ч ${minutes % 60} мин`;
}

export function processCard(info: BotHostInfo): Html {
  const { status, stats, mem_limit, usage, quota, isolated_net, deployed_at } = info;
  const [label, colour] = hostLook(status);
  // Zero covers both missing stats and a memory figure of zero. The memory row tells them apart: a
  // dash without stats, an ellipsis with stats but no figure. The meter is capped at 100, and a
  // limit of zero gives 0% instead of a division by zero; 64 MB of 256 MB gives 25%.
  const mem = stats?.mem ?? 0;
  return card(
    'server',
    'Процесс',
    html`
      <dl>
        ${fact('Статус', html`<span style="color:${colour}">${label}</span>`)}
        ${fact('Работает', stats ? uptime(stats.uptime) : '—')}
        ${fact('Память', outOf(stats ? (mem ? fsize(mem) : '…') : '—', mem_limit), stats && html`<i class="ds-meter" style="--v:${mem_limit ? Math.min(100, (mem / mem_limit) * 100) : 0}%"></i>`)}
        ${fact('Обновлений / HTTP', stats ? `${stats.updates} / ${stats.http}` : '—')}
        ${fact('Место', outOf(fsize(usage), quota))}
        ${fact('Изоляция сети', isolated_net ? 'полная' : 'через сервер')}
        ${!!deployed_at && fact('Последний запуск', new Date(deployed_at).toLocaleString('ru-RU'))}
      </dl>`,
  );
}

/**
 * What the controls show. It is kept apart from the record because a change still on its way can
 * differ from what the record says.
 */
interface Settings {
  site: boolean;
  autorestart: boolean;
  entry: string;
  /** The files that can be the main file. */
  scripts: string[];
}

const copyButton = (address: string, label: string): Html =>
  html`<button class="icon-btn" data-act="copy" data-id="${address}" title="Скопировать" aria-label="${label}">${icon('copy', 20)}</button>`;

/**
 * `api/` is appended directly to `site_url`, so that address has to end in a slash. The names
 * given to `switchRow` have to match the action names in the panel's handlers.
 */
export const addressCard = ({ site_url }: BotHostInfo, { site, autorestart, entry, scripts }: Settings): Html =>
  card(
    'globe',
    'Адреса',
    html`
      <div class="item">
        <span class="grow"><small>Сайт бота (папка public/)</small><a class="name" href="${site_url}" data-act="site">${site_url}</a></span>
        ${copyButton(site_url, 'Скопировать адрес сайта')}
      </div>
      <div class="item">
        <span class="grow"><small>HTTP API бота (bot.http.get / post)</small><code class="name">${site_url}api/…</code></span>
        ${copyButton(`${site_url}api/`, 'Скопировать адрес API')}
      </div>
      ${switchRow('site-on', 'Сайт бота включён', site)}${switchRow('autorestart', 'Перезапускать после сбоя', autorestart)}
      <label class="item">
        <span class="grow">Главный файл</span>
        <select class="value">${each(scripts, (path) => html`<option value="${path}" ${path === entry && html`selected`}>${path}</option>`)}</select>
        ${icon('select', 20)}
      </label>`,
  );

/**
 * Only the name comes in, so the mask has a fixed length and tells nothing about the value.
 * `data-id` hands the name to the handler that deletes the variable.
 */
const variable = (name: string): Html => html`
  <div class="item">
    <code class="grow">${name}</code><span class="value" aria-label="значение скрыто">••••••</span>
    <button class="icon-btn danger" data-act="forget" data-id="${name}" title="Удалить" aria-label="Удалить ${name}">${icon('trash', 20)}</button>
  </div>`;

/**
 * The form's `submit` event bubbles up to the panel, which reads the inputs by position: the name
 * first, the value second. Swapping them or putting another input before them would send the wrong
 * text.
 */
export const variablesCard = ({ env_keys }: BotHostInfo): Html =>
  card(
    'key',
    'Переменные окружения',
    html`
      <p class="note">Токены и пароли храните здесь, а не в коде. Значения не показываются после сохранения.</p>
      ${env_keys.length ? env_keys.map(variable) : html`<p class="note">Пока нет переменных</p>`}
      <form class="keys">
        <label class="field">
          <input name="name" placeholder=" " autocapitalize="characters" autocomplete="off" spellcheck="false"><span class="field-name">ИМЯ</span>
        </label>
        <label class="field">
          <input name="value" type="password" placeholder=" " autocomplete="new-password"><span class="field-name">значение</span>
        </label>
        <button class="btn">Добавить</button>
      </form>`,
    'process.env',
  );

/**
 * A constant, since it shows no data of the bot; the same piece goes into each redraw.
 */
export const PROJECT = card(
  'archive',
  'Проект',
  html`
    <div class="keys">
      <button class="btn" data-act="export">Скачать ZIP</button><button class="btn" data-act="import">Загрузить ZIP</button>
      <button class="btn" data-act="templates">Шаблоны</button><button class="btn" data-act="docs">Справка по скриптам</button>
    </div>`,
);

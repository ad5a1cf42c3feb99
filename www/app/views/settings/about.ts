/*
 * Draws a static page with the app's version, a list of its features and two rows that lead
 * elsewhere. The rows are made by lead and carry the names 'update' and 'project'; their clicks go
 * to the shared leads handlers, so a row added here needs a handler there.
 */
import { APP_VER } from '#core/device/version';
import { onActs } from '#kit/actions';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { logoSvg } from '#kit/logo';
import { page } from '#kit/pages';
import type { Tint } from '#kit/rows';
import { lead, leads, listOf } from './leads';
import './settings.css';

/**
 * The order within each entry matters, since `feature` takes it apart by position: icon, tile
 * colour, text.
 */
const FEATURES: [IconName, Tint, string][] = [
  ['chat', 'blue', 'Чаты, группы и каналы'],
  ['phone', 'green', 'Аудио- и видеозвонки'],
  ['mic', 'red', 'Голосовые и видеосообщения'],
  ['sticker', 'orange', 'Стикеры, GIF и реакции'],
  ['bot', 'cyan', 'Боты с Bot API'],
  ['home', 'violet', 'Лента, друзья и профили'],
];

const feature = ([name, tint, text]: (typeof FEATURES)[number]): Html =>
  html`<div class="item"><span class="tile ${tint}">${icon(name, 20)}</span><span class="grow">${text}</span></div>`;

export function about(): void {
  const { el } = page({
    title: 'О приложении',
    body: html`
      <div class="page-body">
        <div class="set-about">${logoSvg(120)}<h2>Vantiro</h2><p>Версия ${APP_VER}</p></div>
        <div class="list">${FEATURES.map(feature)}</div>
        ${listOf(
          lead('update', 'Проверить обновления', { icon: 'appUpdate', tint: 'orange', sub: `Установлена версия ${APP_VER}` }),
          lead('project', 'Поддержать Vantiro', { icon: 'heartFill', tint: 'pink', sub: 'Открытый отчёт о собранном' }),
        )}
      </div>`,
  });
  // Bound to the page's whole element, so one call serves both rows.
  onActs(el, leads);
}

/*
 * Builds the start screen of the import as static markup: what can be moved, how to export it from
 * each messenger and which files are accepted. The button is exported apart from the text, because
 * the page keeps its buttons in a separate foot.
 */
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { logoSvg } from '#kit/logo';

/**
 * The steps are markup rather than strings, so they can hold bold words, and the list element
 * numbers them. The heading looks like an h3 but is announced at level 2.
 */
const steps = (title: string, list: Html[]): Html =>
  html`<div class="card import-steps"><h3 aria-level="2">${title}</h3><ol>${list.map((step) => html`<li><span>${step}</span></li>`)}</ol></div>`;

/**
 * Decoration between the icons, hidden from screen readers.
 */
const arrow = html`<svg class="ic" width="28" height="24" viewBox="0 0 28 24" aria-hidden="true"><path d="M2 11v2h19l-5 5 1.4 1.4L25 12l-7.6-7.4L16 6l5 5z"/></svg>`;

/** The instructions for exporting chats from the other messenger. */
export const intro = (): Html => html`
  <div class="import-hero">
    <div class="import-route"><span class="tile blue">${icon('send', 28)}</span><span class="tile green">${icon('phone', 28)}</span>${arrow}${logoSvg(56)}</div>
    <h2>Переезжайте со всей историей</h2>
    <p>Перенесите переписку из Telegram или WhatsApp — с фото, видео, голосовыми и датами. История появится прямо в вашем личном чате с собеседником (после его подтверждения) или в новой группе.</p>
  </div>
  ${steps('Telegram', [
    html`Откройте <b>Telegram Desktop</b> на компьютере`,
    html`Откройте чат → ⋮ → <b>Экспорт истории чата</b>`,
    html`Отметьте фото, видео и голосовые, формат — <b>JSON</b>`,
    html`Упакуйте папку с экспортом в <b>ZIP</b> (или выберите только result.json)`,
  ])}
  ${steps('WhatsApp', [
    html`Откройте чат → ⋮ → <b>Ещё</b> → <b>Экспорт чата</b> (на iPhone — имя контакта → Экспорт чата)`,
    html`Выберите <b>С медиафайлами</b>`,
    html`Сохраните получившийся <b>.zip</b> (или .txt) и выберите его здесь`,
  ])}
  <p class="note">Поддерживаются .zip, .json и .txt до 200 МБ. Файл обрабатывается на сервере Vantiro и удаляется после импорта.</p>`;

/**
 * The page finds its handler through the name in `data-act`, so both must be changed together.
 */
export const introFoot = html`<button type="button" class="btn primary wide" data-act="pick">${icon('upload')}Выбрать файл экспорта</button>`;

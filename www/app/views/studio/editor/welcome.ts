/*
 * Builds the static page with a short introduction, the key combinations and three buttons. It is
 * made once, when the module loads; the buttons only name their acts, which have to be handled by
 * an element around the page.
 */
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';

/**
 * The plus precedes each key but the first, so Ctrl and S read "Ctrl + S".
 */
const keys = (names: string[], text: string): Html =>
  html`<li>${names.map((name, at) => html`${at > 0 && ' + '}<kbd>${name}</kbd>`)}<span>${text}</span></li>`;

/** Shown while no file is open. */
export const WELCOME = html`
  <div class="ds-view ds-welcome">
    ${icon('code', 56)}
    <h2>Студия разработчика</h2>
    <p>
      Откройте файл слева или создайте новый. Проект может состоять из многих файлов: подключайте модули через
      <code>require('./lib/имя')</code>, кладите картинки в папку <code>img/</code>, а сайт бота — в <code>public/</code>.
    </p>
    <ul>${keys(['Ctrl', 'S'], 'сохранить')}${keys(['Ctrl', 'Enter'], 'сохранить и перезапустить')}${keys(['Ctrl', '`'], 'терминал')}</ul>
    <div>
      <button type="button" class="btn primary" data-act="newFile">Новый файл</button>
      <button type="button" class="btn" data-act="templates">Шаблоны</button>
      <button type="button" class="btn" data-act="docs">Справка по скриптам</button>
    </div>
  </div>`;

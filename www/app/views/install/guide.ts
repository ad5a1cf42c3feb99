/*
 * Explains in one sheet how to put the page on the home screen of an iPhone. `installApp` loads it
 * on iOS when it holds no browser prompt.
 */
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import './install.css';

/**
 * The order matters, as the list is numbered. Notifications come last because on iOS they work
 * only in the application opened from the home screen.
 */
const STEPS: [IconName, Html][] = [
  ['shareUp', html`Откройте этот сайт в <b>Safari</b> и нажмите <b>«Поделиться»</b> внизу экрана`],
  ['addBox', html`Прокрутите список и выберите <b>«На экран „Домой“»</b>`],
  ['check', html`Нажмите <b>«Добавить»</b> и откройте Vantiro со значка`],
  ['bell', html`В приложении включите уведомления: <b>Настройки → Уведомления</b>`],
];

/** Safari has no function for installing a page, so this shows the steps. */
export function iosGuide(): void {
  // Each step shows its text first and its icon after it, the reverse of the order in the pair.
  sheet({
    title: 'Установить на iPhone',
    body: html`
      <div class="install-hero">
        <img src="assets/pwa/apple-touch-icon.png" width="72" height="72" alt=""><b>Vantiro для iPhone</b>
        <p>Работает как обычное приложение: значок на экране «Домой», полный экран и уведомления.</p>
      </div>
      <ol class="install-steps">${STEPS.map(([sign, text]) => html`<li><span>${text}</span>${icon(sign)}</li>`)}</ol>
      <p class="note">Нужна iOS 16.4 или новее. В Chrome на iPhone: меню «⋯» → «На экран „Домой“».</p>`,
  });
}

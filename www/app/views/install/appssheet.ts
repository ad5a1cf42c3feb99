/*
 * Shows a sheet with the ways to get the application and starts the chosen one. `choice` draws a
 * row whose `data-act` leads `onActs` to the function of the same name. The browser row goes to
 * `installApp`, the other two open download pages.
 */
import { SITE } from '#core/net/servers';
import { onActs } from '#kit/actions';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { openOutside } from '#kit/outside';
import type { Tint } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { canInstall, isIOS, isStandalone } from './device';
import { installApp } from './install';
import './install.css';

/**
 * `act` must match a key of the object given to `onActs` below.
 */
const choice = (act: string, tint: Tint, sign: IconName, title: string, text: string): Html => html`
  <button class="action" data-act="${act}"><span class="tile ${tint} install-tile">${icon(sign)}</span><span class="grow">${title}<small>${text}</small></span></button>`;

/** The ways to install the application, from the browser or as a program. */
export function appsSheet(): void {
  const title = isIOS ? 'На экран «Домой» (iPhone, iPad)' : 'Установить из браузера';
  const text = isStandalone() ? 'Уже установлено' : 'Без магазина приложений, с уведомлениями';
  // The first row needs a kept browser prompt or an iOS device. On iOS it also stays after the
  // installation, with «Уже установлено» under it.
  const { body, close } = sheet({
    title: 'Приложения Vantiro',
    body: html`<div class="actions">
      ${(canInstall() || isIOS) && choice('install', 'orange', 'download', title, text)}
      ${choice('android', 'green', 'appUpdate', 'Android', 'Скачать APK')}
      ${choice('windows', 'blue', 'devices', 'Windows', 'Программа для компьютера')}
    </div>`,
  });
  // Closes this sheet first, because `installApp` may open the guide as another sheet. `run` still
  // starts within the click, which browsers require for an install dialog.
  const after = (run: () => unknown) => () => {
    close();
    run();
  };
  onActs(body, {
    install: after(installApp),
    android: after(() => openOutside(`${SITE}/download`)),
    windows: after(() => openOutside(`${SITE}/download/windows`)),
  });
}

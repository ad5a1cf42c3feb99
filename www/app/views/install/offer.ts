import { after } from '#core/async';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { onActs } from '#kit/actions';
import { h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { logoSvg } from '#kit/logo';
import { appRoot } from '#kit/overlays';
import { canInstall, isIOS, isStandalone, pwaCapable } from './device';
import { installApp } from './install';
import './install.css';

/** The offer shows from this visit on. */
const VISITS = 4;

/** Offers the installation, once in each browser. */
export function maybeOfferInstall(): void {
  if (!pwaCapable || isStandalone() || ls.get('pwa_offer_done')) return;
  const visits = (Number(ls.get('pwa_visits')) || 0) + 1;
  ls.set('pwa_visits', visits);
  if (visits < VISITS) return;
  // Browsers need some time to find out that the page can be installed.
  if (canInstall()) showSoon();
  else bus.on('pwa:installable', showSoon);
}

function showSoon(): void {
  if (ls.get('pwa_offer_done')) return;
  ls.set('pwa_offer_done', 1);
  after(6000, show);
}

function show(): void {
  // The user may have installed the application with the browser's own button.
  if (!canInstall()) return;
  const card = h(html`
    <div class="install-offer" role="dialog" aria-label="Установить Vantiro">
      ${logoSvg(40)}
      <span class="grow"><b>Установить Vantiro</b><small>${isIOS ? 'Значок на экране «Домой» и уведомления' : 'Работает как приложение, с уведомлениями'}</small></span>
      <button class="btn primary small" data-act="install">Установить</button>
      <button class="icon-btn" data-act="close" aria-label="Закрыть">${icon('close', 20)}</button>
    </div>`);
  onActs(card, {
    install: () => {
      card.remove();
      void installApp();
    },
    close: () => card.remove(),
  });
  addEventListener('appinstalled', () => card.remove(), { once: true });
  appRoot().append(card);
  after(20_000, () => card.remove());
}

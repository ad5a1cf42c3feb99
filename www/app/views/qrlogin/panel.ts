import { QR_LIVES } from '#common/limits';
import type { QrLoginTicket, QrLoginWait } from '#common/records/qrlogin';
import { qrCode } from '#components/qrcode';
import { postAuth } from '#core/account/auth';
import { api } from '#core/api';
import { after, sleep } from '#core/async';
import { $, fill, type Html, h, html, none } from '#kit/html';
import { icon } from '#kit/icons';
import { haptic } from '#kit/touch';
import type { SignInScreen } from './screens';
import './qrlogin.css';

const markup = html`
  <section class="auth-form auth-step">
    <h2>Вход по QR-коду</h2>
    <div class="qr-frame"><span class="spin"></span></div>
    <ol class="qr-steps">
      <li>Откройте Vantiro на телефоне</li>
      <li>Настройки → Безопасность → <b>Вход по QR-коду</b></li>
      <li>Наведите камеру на этот код и подтвердите вход</li>
    </ol>
    <p class="qr-typed">Или введите код на телефоне: <b>…</b></p>
    <p class="qr-status" role="status"></p>
    <button type="button" class="btn wide">${icon('key', 18)}Войти по логину и паролю</button>
  </section>`;

export function openAuthQr(screen: SignInScreen): void {
  const panel = h(markup);
  const signal = screen.showStep(panel);
  const frame = $('.qr-frame', panel)!;
  const showStatus = (status: Html) => fill($('.qr-status', panel)!, status);
  $('.btn', panel)!.onclick = () => screen.closeStep();

  let current: QrLoginTicket | undefined;
  let stopRefresh = () => {};
  const refreshIn = (ms: number) => {
    stopRefresh();
    stopRefresh = after(ms, () => void renew(), signal);
  };

  const renew = async () => {
    if (signal.aborted) return;
    stopRefresh();
    try {
      const ticket = await postAuth<QrLoginTicket>('qr/new');
      if (signal.aborted) return;
      current = ticket;
      frame.classList.remove('scanned');
      fill(frame, qrCode(ticket.url));
      $('.qr-typed > b', panel)!.textContent = `${ticket.code.slice(0, 5)}-${ticket.code.slice(5)}`;
      showStatus(none);
      refreshIn(Math.max(30_000, (ticket.ttl ?? QR_LIVES) - 10_000));
      void wait(ticket);
    } catch (error) {
      showStatus(html`${(error as Error).message || 'Нет соединения'}`);
      refreshIn(5000);
    }
  };

  const wait = async (ticket: QrLoginTicket) => {
    const query = new URLSearchParams({ code: ticket.code, secret: ticket.secret });
    const isCurrent = () => !signal.aborted && current === ticket;
    while (isCurrent()) {
      // The service answers this request only when there is news.
      const news = await api.get<QrLoginWait>(`/api/auth/qr/wait?${query}`, { held: true }).catch(() => null);
      if (!isCurrent()) return;
      if (!news) await sleep(2500);
      else if (news.status === 'expired') return renew();
      else if (news.status === 'scanned') {
        frame.classList.add('scanned');
        showStatus(html`${news.by?.name && html`<b>${news.by.name}</b>: `}подтвердите вход на телефоне…`);
        refreshIn(QR_LIVES);
      } else if (news.status === 'ok' && news.token) {
        current = undefined;
        stopRefresh();
        haptic(20);
        frame.classList.add('scanned');
        frame.insertAdjacentHTML('beforeend', html`<span class="qr-done">${icon('check', 40)}</span>`.toString());
        showStatus(html`Вход выполнен`);
        return void after(500, () => screen.done(news), signal);
      }
    }
  };
  void renew();
}

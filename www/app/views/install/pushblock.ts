/*
 * Builds the settings block for browser notifications and keeps it in step with the subscription.
 * A drawing goes through `content`, which picks between nothing, a note and the list, and then
 * `rows`, which asks `pushEnabled` for the state. `pushBlock` puts the result into one element and
 * handles its actions there. After the switch is used, the inside is drawn again while the element
 * and its handlers stay.
 */
import { api } from '#core/api';
import { inApp } from '#core/platform';
import { busy, onActs } from '#kit/actions';
import { fill, type Html, h, html, none } from '#kit/html';
import { row, switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { isIOS, isStandalone, pwaCapable } from './device';
import { iosGuide } from './guide';
import { pushEnabled, subscribe, unsubscribe } from './push';

async function rows(): Promise<Html> {
  // Returns before `pushEnabled` is asked: in an iOS tab the switch and the test are left out, and
  // the row leads to the guide.
  if (isIOS && !isStandalone())
    return row('guide', 'Добавьте Vantiro на экран «Домой»', {
      icon: 'download',
      tint: 'orange',
      sub: 'На iPhone уведомления приходят только в установленное приложение',
    });
  const on = await pushEnabled();
  // The `in` check comes first, because naming a missing `Notification` would throw.
  const denied = 'Notification' in window && Notification.permission === 'denied';
  return html`
    ${switchRow('flip', 'Уведомления, когда вкладка закрыта', on, {
      icon: 'bell',
      tint: 'blue',
      sub: denied ? 'Запрещены в настройках браузера' : 'Сообщения и звонки — даже если сайт не открыт',
    })}
    ${on && row('test', 'Проверить уведомление', { icon: 'send', tint: 'green' })}`;
}

async function content(): Promise<Html> {
  // The phone and desktop applications have their own notifications.
  if (inApp) return none;
  const title = html`<h2 class="section">Уведомления браузера</h2>`;
  if (!pwaCapable) return html`${title}<p class="note">Уведомления в браузере работают только на защищённом адресе (https).</p>`;
  return html`${title}<div class="list">${await rows()}</div>`;
}

/** The settings for notifications of this browser, with a test. */
export async function pushBlock(): Promise<HTMLElement> {
  const block = h(html`<div>${await content()}</div>`);
  onActs(block, {
    guide: () => iosGuide(),
    flip: async (element) => {
      // The row still shows the old state here, so a checked switch means unsubscribe.
      const on = element.ariaChecked !== 'true';
      await busy(element, async () => {
        await (on ? subscribe() : unsubscribe());
        toast(on ? 'Уведомления включены' : 'Уведомления выключены');
      });
      // Asks for the real state again, so the test row appears or goes with the subscription.
      fill(block, await content());
    },
    test: (element) =>
      void busy(element, async () => {
        const { sent } = await api.post<{ sent: boolean }>('/api/push/test');
        toast(sent ? 'Отправлено — проверьте уведомления' : 'Нет подписки');
      }),
  });
  return block;
}

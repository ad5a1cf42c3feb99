import { hm, quoted } from '#common/format';
import type { QrLoginDevice } from '#common/records/qrlogin';
import { api } from '#core/api';
import { ignore } from '#core/async';
import { showError } from '#kit/actions';
import { confirmDlg, modal } from '#kit/dialog';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import './qrlogin.css';

/** A link to a code. Any page can open one, and looking at the code tells that page the user's name. So the user is asked before. */
export async function confirmLink(code: string): Promise<void> {
  const about = 'Ссылка предлагает войти в ваш аккаунт на другом устройстве. Оно увидит ваше имя.';
  if (await confirmDlg('Посмотреть запрос на вход?', about, 'Посмотреть', false, true)) await confirmCode(code);
}

/** Asks whether the device with this code may sign in. */
export async function confirmCode(code: string): Promise<void> {
  try {
    const { device, ip, created_at } = await api.post<QrLoginDevice>('/api/qr-login/scan', { code });
    const agreed = await modal<boolean>({
      title: 'Войти на другом устройстве?',
      // A link may have opened this dialog, so it ignores the first tap.
      unasked: true,
      html: html`
        <span class="tile green qr-tile">${icon('devices', 30)}</span>
        <div class="qr-who"><b>${device ? quoted(device) : 'Устройство'}</b><small>IP: ${ip || '—'} · запрос в ${hm(created_at)}</small></div>
        <p class="qr-warning">⚠️ Подтверждайте только если сами открыли Vantiro на этом компьютере. Никогда не сканируйте QR-коды, которые вам прислали.</p>`,
      buttons: [
        { label: 'Отмена', value: false, cls: 'primary' },
        { label: 'Войти', value: true },
      ],
    });
    if (!agreed) return void api.post('/api/qr-login/cancel', { code }).catch(ignore);
    const done = await api.post<QrLoginDevice>('/api/qr-login/confirm', { code });
    haptic(20);
    toast(`Вход выполнен: ${done.device ?? ''}`);
  } catch (error) {
    showError(error);
  }
}

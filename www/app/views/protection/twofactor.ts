import type { TwoFactorSetup, TwoFactorState } from '#common/records/protection';
import { askPassword } from '#components/askpassword';
import { qrCode } from '#components/qrcode';
import { api } from '#core/api';
import { hasNative, native } from '#core/platform';
import { onActs, showError } from '#kit/actions';
import { copyText } from '#kit/clipboard';
import { bindForm, field } from '#kit/form';
import { each, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { actionSheet, sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';

interface NewCodes {
  backup_codes: string[];
}

/** Shows the backup codes. The service can't show them a second time. Resolves when the sheet closes. */
const showCodes = (codes: string[]): Promise<void> =>
  new Promise((resolve) => {
    const copy = h(html`<button type="button" class="btn primary wide">${icon('copy', 20)}Скопировать все</button>`);
    copy.onclick = () => copyText(codes.join('\n'));
    sheet({
      title: '🛡 Резервные коды',
      body: html`
        <p>Сохраните резервные коды в надёжном месте. Каждый код можно использовать один раз, если нет доступа к приложению-аутентификатору.</p>
        <div class="sec-codes">${each(codes, (code) => html`<span>${code}</span>`)}</div>`,
      foot: copy,
      onClose: resolve,
    });
  });

async function change(): Promise<void> {
  const choice = await actionSheet(
    [
      { label: 'Новые резервные коды', icon: 'key', value: 'renew' },
      { label: 'Отключить двухэтапный вход', icon: 'close', value: 'end', danger: true },
    ],
    'Двухэтапный вход включён',
  );
  if (choice === 'end') {
    const send = (password: string) => api.post('/api/me/2fa/disable', { password });
    if (await askPassword('Отключить защиту', { send })) toast('Двухэтапный вход отключён');
  }
  if (choice === 'renew') {
    let codes: string[] = [];
    const send = async (password: string) => {
      codes = (await api.post<NewCodes>('/api/me/2fa/backup', { password })).backup_codes;
    };
    if (await askPassword('Резервные коды', { send })) await showCodes(codes);
  }
}

function openAddress(uri: string): void {
  if (hasNative('openUrl')) native('openUrl', uri, false);
  else location.href = uri;
}

/** The three steps of the setup. Resolves with the backup codes, or undefined when the sheet is closed before. */
const setUp = ({ uri, secret }: TwoFactorSetup): Promise<string[] | undefined> =>
  new Promise((resolve) => {
    let codes: string[] | undefined;
    const form = h<HTMLFormElement>(html`
      <form>
        <ol class="sec-steps">
          <li>Установите приложение-аутентификатор: Google Authenticator, Яндекс Ключ, Microsoft Authenticator или любое другое.</li>
          <li>Отсканируйте QR-код или добавьте ключ вручную.</li>
        </ol>
        <div class="sec-qr">${qrCode(uri)}</div>
        <button type="button" class="btn wide sec-key" data-act="copy" title="Скопировать ключ">${secret}${icon('copy', 20)}</button>
        <button type="button" class="btn ghost wide" data-act="open">${icon('link', 20)}Открыть в приложении-аутентификаторе</button>
        <ol class="sec-steps" style="counter-reset:step 2"><li>Введите 6-значный код из приложения и ваш пароль.</li></ol>
        <div class="sec-fields">
          ${field('code', 'Код из приложения', { inputmode: 'numeric', max: 6, autocomplete: 'one-time-code' })}
          ${field('password', 'Пароль от аккаунта', { type: 'password', autocomplete: 'current-password' })}
        </div>
      </form>`);
    const button = h<HTMLButtonElement>(html`<button type="button" class="btn primary wide">Включить защиту</button>`);
    const { close } = sheet({ title: 'Двухэтапный вход', body: form, foot: button, full: true, onClose: () => resolve(codes) });
    onActs(form, { copy: () => copyText(secret.replace(/\s/g, '')), open: () => openAddress(uri) });
    bindForm(form, {
      button,
      async submit(values) {
        codes = (await api.post<NewCodes>('/api/me/2fa/enable', values)).backup_codes;
        haptic(30);
        close();
      },
    });
  });

/** Sets up two-step sign-in, renews its backup codes or switches it off. */
export async function twoFactorPage(): Promise<void> {
  try {
    if ((await api.get<TwoFactorState>('/api/me/2fa')).enabled) return await change();
    const codes = await setUp(await api.post<TwoFactorSetup>('/api/me/2fa/setup'));
    if (codes) await showCodes(codes);
  } catch (error) {
    showError(error);
  }
}

import type { OwnPhone } from '#common/types';
import { ApiError, api } from '#core/api';
import { showError } from '#kit/actions';
import { modal } from '#kit/dialog';
import { $, html } from '#kit/html';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';

const WRONG_CODE = 403;

/** Asks for a number or code; null when the user cancels. */
const askDigits = (title: string, label: string, value: string, autocomplete: string): Promise<string | null> =>
  modal({
    title,
    html: html`<label class="field"><input inputmode="tel" autocomplete="${autocomplete}" maxlength="30" placeholder=" " value="${value}"><span class="field-name">${label}</span></label>`,
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Готово', cls: 'primary', collect: (dialog) => $<HTMLInputElement>('input', dialog)!.value.trim() },
    ],
  });

/** Asks for the code from the SMS and returns the confirmed number; null when the user cancels. */
async function confirmCode(): Promise<string | null> {
  const code = await askDigits('Код из SMS', '6 цифр', '', 'one-time-code');
  if (!code) return null;
  try {
    return (await api.post<{ phone: string }>('/api/me/phone/confirm', { code })).phone;
  } catch (error) {
    // After a wrong code, the user can type it again without a new SMS.
    if (!(error instanceof ApiError) || error.status !== WRONG_CODE) throw error;
    showError(error);
    return confirmCode();
  }
}

/** Links a phone number to the account, or removes it. Returns the number that is linked afterwards. */
export async function changePhone({ phone, sms }: OwnPhone): Promise<string | null> {
  if (phone) {
    const choice = await actionSheet(
      [
        { label: 'Сменить номер', icon: 'phone', value: 'change' },
        { label: 'Отвязать номер', icon: 'trash', value: 'unbind', danger: true },
      ],
      phone,
    );
    if (!choice) return phone;
    if (choice === 'unbind') {
      await api.del('/api/me/phone');
      return null;
    }
  }
  if (!sms) {
    toast('На этом сервере не настроена отправка SMS');
    return phone;
  }
  const typed = await askDigits('Номер телефона', '+7 900 123-45-67', '+7 ', 'tel');
  if (!typed) return phone;
  const { sent_to } = await api.post<{ sent_to: string }>('/api/me/phone', { phone: typed });
  toast(`Код отправлен на ${sent_to}`);
  const bound = await confirmCode();
  if (bound) toast('Номер привязан');
  return bound ?? phone;
}

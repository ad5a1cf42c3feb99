/*
 * Sets, changes, switches off and resets the account's code for chats. Each flow collects its
 * input first, sends one request and only then updates the local state, so cancelling or a failed
 * request changes nothing here. `codeChanged` brings the account and the chats in line whenever a
 * code appears or disappears.
 */
import { askPassword } from '#components/askpassword';
import { keepMe } from '#core/account/me';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { state } from '#core/state';
import { showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { toast } from '#kit/toast';
import { openWindow } from './opened';
import { typeCode } from './pad';

/** Runs when the account got a code for chats or lost it. Without a code, no chat is protected. */
export function codeChanged(enabled: boolean): void {
  if (state.me) keepMe({ ...state.me, chatlock: enabled });
  if (enabled) return;
  // Clears both flags in the local chats, and touches only those that had one.
  for (const { id, locked, hidden } of state.chats.values()) if (locked || hidden) upsertChat({ id, locked: false, hidden: false });
}

/** Asks for a new code, twice. */
async function setPinFlow(): Promise<string | null> {
  const code = await typeCode({
    title: 'Придумайте код',
    text: 'От 4 до 16 цифр. Он понадобится, чтобы открыть защищённые и скрытые чаты',
  });
  if (!code) return null;
  // The length of the first entry is passed on, so the pad knows how many digits to expect.
  const again = await typeCode({ title: 'Повторите код', text: 'Введите код ещё раз', length: code.length });
  // Entering 1234 and then 1243 shows the message and gives null. Cancelling the second entry
  // gives null silently.
  if (again && again !== code) toast('Коды не совпали');
  return again === code ? code : null;
}

/** Returns whether the account has a code, after offering to set one. */
export async function ensurePin(): Promise<boolean> {
  if (state.me?.chatlock) return true;
  const why = 'Сначала придумайте код. Он защищает выбранные чаты и открывает список скрытых.';
  if (!(await confirmDlg('Код для чатов', why, 'Придумать'))) return false;
  const pin = await setPinFlow();
  if (!pin) return false;
  // Errors are shown here, because callers only expect a yes or no. `changeCode` and `endCode` let
  // theirs pass to the caller.
  try {
    await api.post('/api/chatlock/pin', { pin });
  } catch (error) {
    showError(error);
    return false;
  }
  codeChanged(true);
  // The user has just typed the code, so protected chats open without it for a while.
  openWindow();
  toast('Код для чатов включён');
  return true;
}

export async function changeCode(): Promise<void> {
  const old_pin = await typeCode({ title: 'Текущий код', text: 'Введите действующий код' });
  // `typeCode` doesn't check the old code; it travels with the new one in a single request.
  // Cancelling either step sends nothing.
  const pin = old_pin && (await setPinFlow());
  if (!pin) return;
  await api.post('/api/chatlock/pin', { pin, old_pin });
  openWindow();
  toast('Код изменён');
}

export async function endCode(): Promise<void> {
  const pin = await typeCode({ title: 'Выключить код', text: 'Введите код для чатов' });
  if (!pin) return;
  await api.post('/api/chatlock/disable', { pin });
  // Runs only after the request has succeeded; otherwise the chats would lose their marks while
  // the code still exists.
  codeChanged(false);
  toast('Код выключен');
}

/** Removes a forgotten code, with the account's password. */
export async function forgotFlow(): Promise<void> {
  const password = await askPassword('Сбросить код для чатов', {
    text: 'Введите пароль от аккаунта. Защита и скрытие будут сняты со всех чатов — затем можно задать новый код.',
    label: 'Пароль от аккаунта',
    button: 'Сбросить',
    danger: true,
    send: (password) => api.post('/api/chatlock/reset', { password }),
  });
  // No password means the dialog ended without a reset, so the marks stay.
  if (!password) return;
  codeChanged(false);
  toast('Код сброшен');
}

import { hasNative, native } from '#core/platform';
import { confirmDlg } from '#kit/dialog';
import { toast } from '#kit/toast';
import { parseProxy } from './address';

/** Whether the phone or desktop application can use a proxy. */
export function canProxy(): boolean {
  try {
    return hasNative('setProxy') && window.QuorvexNative?.proxySupported?.() !== false;
  } catch {
    return false;
  }
}

/** The proxy in use; empty without one. */
export function proxyNow(): string {
  try {
    return window.QuorvexNative?.getProxy?.() || '';
  } catch {
    return '';
  }
}

export const setProxy = (address: string): void => native('setProxy', address);

/** Asks whether to use the proxy of a link. */
export async function offerProxy(link: string): Promise<void> {
  const address = parseProxy(link);
  if (!address) return void toast('Некорректная ссылка на прокси');
  if (!hasNative('setProxy')) return void toast('Прокси можно включить в приложении для Android или Windows');
  const risk = `Весь трафик Vantiro пойдёт через ${address}. Включайте прокси только из надёжных источников.`;
  if (!(await confirmDlg('Включить прокси?', risk, 'Включить', false, true))) return;
  setProxy(address);
  toast('Прокси включён');
}

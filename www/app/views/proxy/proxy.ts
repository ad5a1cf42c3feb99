import { hasNative, native } from '#core/platform';
import { confirmDlg } from '#kit/dialog';
import { toast } from '#kit/toast';
import { parseProxy } from './address';

/** Whether the native side can lead the application's traffic through a proxy. */
export function canProxy(): boolean {
  try {
    return hasNative('setProxy') && window.QuorvexNative?.proxySupported?.() !== false;
  } catch {
    return false;
  }
}

/** The proxy in force, nothing without one. */
export function proxyNow(): string {
  try {
    return window.QuorvexNative?.getProxy?.() || '';
  } catch {
    return '';
  }
}

export const setProxy = (address: string): void => native('setProxy', address);

/** Offers the proxy that a link names, which may have come in the middle of something else. */
export async function offerProxy(link: string): Promise<void> {
  const address = parseProxy(link);
  if (!address) return void toast('Некорректная ссылка на прокси');
  if (!hasNative('setProxy')) return void toast('Прокси можно включить в приложении для Android или Windows');
  const risk = `Весь трафик Vantiro пойдёт через ${address}. Включайте прокси только из надёжных источников.`;
  if (!(await confirmDlg('Включить прокси?', risk, 'Включить', false, true))) return;
  setProxy(address);
  toast('Прокси включён');
}

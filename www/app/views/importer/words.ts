/*
 * Puts a number and the fitting one of three Russian word forms together. `counted` takes the
 * forms first and returns the function of the number.
 */
import { pluralForm } from '#common/format';
import { fmt } from '#common/money';

const counted =
  (one: string, few: string, many: string) =>
  (n: number): string =>
    `${fmt(n)} ${pluralForm(n, one, few, many)}`;

export const messages = counted('сообщение', 'сообщения', 'сообщений');
export const files = counted('файл', 'файла', 'файлов');

/**
 * Any source other than `telegram` gets the WhatsApp name.
 */
export const sourceName = (source: string): string => (source === 'telegram' ? 'Telegram' : 'WhatsApp');

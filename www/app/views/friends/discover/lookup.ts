import { normEmail, normPhone } from '#common/account/contactkeys';
import { MOST_OF } from '#common/limits';
import type { ContactEntry, DiscoverAnswer } from '#common/types';
import { ApiError, api } from '#core/api';
import type { BookEntry } from './vcard';

/** A contact from the phone book who uses the application. */
export interface Match {
  user: ContactEntry['user'];
  contact: boolean;
  /** The name in the phone book; may be empty. */
  name: string;
}

/** SHA-256 as lower-case hexadecimal digits. */
async function sha(text: string): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)));
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** Finds the people of a phone book who use the application. Only hashes of their numbers and addresses leave the device. */
export async function lookup(entries: readonly BookEntry[]): Promise<Match[]> {
  if (!crypto.subtle) throw new ApiError('Поиск по контактам работает только на защищённом адресе (https)');
  const names = new Map<string, string>();
  for (const { name, phones, emails } of entries)
    for (const key of [...phones.map(normPhone), ...emails.map(normEmail)]) if (key) names.set(key, name);
  if (!names.size) throw new ApiError('В выбранных контактах нет номеров или почты');

  const hashed = await Promise.all([...names].map(async ([key, name]) => [await sha(key), name] as const));
  const byHash = new Map(hashed);
  const hashes = [...byHash.keys()];
  const matches = new Map<number, Match>();
  for (let at = 0; at < hashes.length; at += MOST_OF.contactsAsked) {
    const { found } = await api.post<DiscoverAnswer>('/api/contacts/discover', { hashes: hashes.slice(at, at + MOST_OF.contactsAsked) });
    for (const { user, hash, contact } of found)
      if (!matches.has(user.id)) matches.set(user.id, { user, contact, name: byHash.get(hash) ?? '' });
  }
  return [...matches.values()];
}

/*
 * Gets a phone book from the browser's picker, the phone's application or a .vcf file. Each way
 * ends in a list of `BookEntry`, so that callers can treat them alike.
 */
import { pickFiles } from '#kit/files';
import { type BookEntry, parseVcf } from './vcard';

/** The sources of a phone book. */

interface Picked {
  name?: string[];
  tel?: string[];
  email?: string[];
}

declare global {
  interface Navigator {
    contacts?: { select?(properties: string[], options: { multiple: boolean }): Promise<Picked[]> };
  }
}

export const hasPicker = (): boolean => typeof navigator.contacts?.select === 'function';

/** Contacts that the user picks in the browser's dialog. */
export async function pickedContacts(): Promise<BookEntry[]> {
  const picked = (await navigator.contacts?.select?.(['name', 'tel', 'email'], { multiple: true })) ?? [];
  return picked.map(({ name, tel, email }) => ({ name: name?.[0] ?? '', phones: tel ?? [], emails: email ?? [] }));
}

/**
 * Requests to the phone's application that await an answer. All answers come through one global
 * function, so the id leads each to its own promise.
 */
const waiting = new Map<string, { done(entries: BookEntry[]): void; fail(error: unknown): void }>();

const entryOf = ({ name, phones, emails }: Partial<BookEntry>): BookEntry => ({
  name: String(name ?? ''),
  phones: (phones ?? []).map(String),
  emails: (emails ?? []).map(String),
});

/** The whole phone book, read by the phone's application after the user has allowed it. */
export function nativeContacts(): Promise<BookEntry[]> {
  window.__contactsResult = (id, ok, text) => {
    const caller = waiting.get(id);
    // Each request is settled once; an answer with an unknown id does nothing.
    waiting.delete(id);
    if (!ok) return caller?.fail(new Error(text || 'Нет доступа к контактам'));
    try {
      caller?.done((JSON.parse(text) as Partial<BookEntry>[]).map(entryOf));
    } catch {
      caller?.fail(new Error('Не удалось прочитать контакты'));
    }
  };
  const id = Math.random().toString(36).slice(2);
  return new Promise((done, fail) => {
    // Registered before the call, so that even an answer given during it finds its promise.
    waiting.set(id, { done, fail });
    try {
      window.QuorvexNative?.getContacts?.(id);
    } catch (error) {
      // The promise fails here, so its entry must not stay behind.
      waiting.delete(id);
      fail(error);
    }
  });
}

export async function contactsFile(): Promise<BookEntry[]> {
  const [file] = await pickFiles('.vcf,text/vcard,text/x-vcard');
  return file ? parseVcf(await file.text()) : [];
}

import type { Message, SendBody } from '#common/types';
import { ls } from '../ls';
import { state } from '../state';

/**
 * An unsent text. It is on the device from the moment it is written until the service has it, so that neither a reload nor a lost
 * connection loses it.
 */
export interface WaitingText {
  /** Unique in every tab and after a restart. Sorted by key, texts are in the order of writing. */
  key: string;
  userId: number;
  chatId: number;
  body: SendBody;
  /** The fields of its row while it waits. */
  copy: Partial<Message> & Pick<Message, 'type'>;
  /** Its files must be uploaded first. `heldfiles.ts` has them under the same key. */
  files?: true;
  /** Its place in the chat list. */
  place?: number;
  /** The newest message when it was first sent: its own one can only be newer. Missing until then. */
  above?: number;
  /** The service has refused it. Its sender decides whether to try again. */
  refused?: true;
}

const ALL = 'outbox_';

export type Named = Pick<WaitingText, 'userId' | 'chatId' | 'key'>;

/**
 * Each text has an entry of its own in local storage: tabs that write at once would overwrite a common list. The name says whose text it
 * is and where it goes, so that finding one text doesn't read them all.
 */
const nameOf = ({ userId, chatId, key }: Named): string => `${ALL}${userId}_${chatId}_${key}`;

const own = (): string => `${ALL}${state.me?.id}_`;

/** Texts for which local storage has no room. They last as long as the page. */
const unsaved = new Map<string, WaitingText>();

const namesFrom = (start: string): string[] => [...ls.keys(start), ...[...unsaved.keys()].filter((name) => name.startsWith(start))].sort();

function read(name: string): WaitingText | null {
  const text = unsaved.get(name) ?? ls.get<WaitingText | null>(name);
  if (text && nameOf(text) === name) return text;
  // A damaged text can't be sent, and would hold up all that follow.
  ls.del(name);
  return null;
}

export function keepText(text: WaitingText): void {
  const name = nameOf(text);
  if (ls.keep(name, text)) unsaved.delete(name);
  else unsaved.set(name, text);
}

/** Keeps a text in memory alone, since the device has no room for its files. */
export function keepHere(text: WaitingText): void {
  unsaved.set(nameOf(text), text);
  ls.del(nameOf(text));
}

export function forgetText(text: Named): void {
  ls.del(nameOf(text));
  unsaved.delete(nameOf(text));
}

export const findText = (text: Named): WaitingText | null => read(nameOf(text));

/** The keys of messages with files, of all accounts on this device. */
export const keysWithFiles = (): Set<string> => {
  const written = ls.keys(ALL).map((name) => ls.get<WaitingText | null>(name));
  return new Set([...written, ...unsaved.values()].flatMap((text) => (text?.files ? text.key : [])));
};

/** The keys of the texts that wait in a chat, the oldest first. */
export const keysIn = (chatId: number): string[] => namesFrom(`${own()}${chatId}_`).map((name) => name.slice(`${own()}${chatId}_`.length));

export const chatsWithTexts = (): Set<number> => new Set(namesFrom(own()).map((name) => Number(name.slice(own().length).split('_')[0])));

export function allTexts(): WaitingText[] {
  // Earlier versions named them by their key alone.
  for (const name of ls.keys(ALL).filter((name) => !name.slice(ALL.length).includes('_'))) {
    const old = ls.get<(WaitingText & { tried: boolean }) | null>(name);
    ls.del(name);
    if (old) keepText({ ...old, above: old.tried ? old.above : undefined });
  }
  return namesFrom(own())
    .map(read)
    .filter((text) => text !== null);
}

/** Calls back when another tab has removed a text. */
export function onForgotten(run: (text: WaitingText) => void): void {
  addEventListener('storage', ({ key, oldValue, newValue }) => {
    if (key?.includes(ALL) && oldValue && !newValue) run(JSON.parse(oldValue) as WaitingText);
  });
}

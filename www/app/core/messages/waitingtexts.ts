import type { Message, SendBody } from '#common/types';
import { ls } from '../ls';
import { state } from '../state';

/**
 * A text on its way. It is kept on the device from the moment it is written until the service has it, so that neither a
 * reload nor a broken connection loses it.
 */
export interface WaitingText {
  /** Tells the text apart in every tab and after a restart. In alphabetical order, the texts are in theirs. */
  key: string;
  userId: number;
  chatId: number;
  body: SendBody;
  /** What its row shows while it waits. */
  copy: Partial<Message> & Pick<Message, 'type'>;
  /** Its files have to be uploaded first. They are kept apart, under the same key. */
  files?: true;
  /** Where it stands in the list of chats. */
  place?: number;
  /** The newest message when it was first sent: its own one can only be newer. Without it, the service can't have the text. */
  above?: number;
  /** The service has refused it. It stays written down until its sender says whether to try again. */
  refused?: true;
}

const ALL = 'outbox_';

/** Whose text it is, where it goes, and which one it is. */
export type Named = Pick<WaitingText, 'userId' | 'chatId' | 'key'>;

/**
 * Each text lies under a name of its own: tabs that write at the same moment would overwrite each other's list. The name tells
 * whose it is and where it goes, so that a long queue is never read for the sake of one text.
 */
const nameOf = ({ userId, chatId, key }: Named): string => `${ALL}${userId}_${chatId}_${key}`;

const own = (): string => `${ALL}${state.me?.id}_`;

/** What local storage has no room for waits here at least. */
const unsaved = new Map<string, WaitingText>();

const namesFrom = (start: string): string[] => [...ls.keys(start), ...[...unsaved.keys()].filter((name) => name.startsWith(start))].sort();

function read(name: string): WaitingText | null {
  const text = unsaved.get(name) ?? ls.get<WaitingText | null>(name);
  if (text && nameOf(text) === name) return text;
  // A damaged entry can't be sent, and the others would wait behind it for ever.
  ls.del(name);
  return null;
}

export function keepText(text: WaitingText): void {
  const name = nameOf(text);
  if (ls.keep(name, text)) unsaved.delete(name);
  else unsaved.set(name, text);
}

/** The device has no room for its files: it waits as long as this page. */
export function keepHere(text: WaitingText): void {
  unsaved.set(nameOf(text), text);
  ls.del(nameOf(text));
}

export function forgetText(text: Named): void {
  ls.del(nameOf(text));
  unsaved.delete(nameOf(text));
}

/** What waits under the name at this moment. */
export const findText = (text: Named): WaitingText | null => read(nameOf(text));

/** The keys of the messages of all accounts whose files are kept. */
export const keysWithFiles = (): Set<string> => {
  const written = ls.keys(ALL).map((name) => ls.get<WaitingText | null>(name));
  return new Set([...written, ...unsaved.values()].flatMap((text) => (text?.files ? text.key : [])));
};

/** The keys of the texts that wait in a chat, the oldest first. */
export const keysIn = (chatId: number): string[] => namesFrom(`${own()}${chatId}_`).map((name) => name.slice(`${own()}${chatId}_`.length));

/** The chats in which texts wait. */
export const chatsWithTexts = (): Set<number> => new Set(namesFrom(own()).map((name) => Number(name.slice(own().length).split('_')[0])));

export function allTexts(): WaitingText[] {
  // An earlier version named them by their key alone.
  for (const name of ls.keys(ALL).filter((name) => !name.slice(ALL.length).includes('_'))) {
    const old = ls.get<(WaitingText & { tried: boolean }) | null>(name);
    ls.del(name);
    if (old) keepText({ ...old, above: old.tried ? old.above : undefined });
  }
  return namesFrom(own())
    .map(read)
    .filter((text) => text !== null);
}

/** Tells of the texts with which another tab is done. */
export function onForgotten(run: (text: WaitingText) => void): void {
  addEventListener('storage', ({ key, oldValue, newValue }) => {
    if (key?.includes(ALL) && oldValue && !newValue) run(JSON.parse(oldValue) as WaitingText);
  });
}

import type { Message } from '#common/types';
import { isMe, state } from '../state';
import { seenFirst } from './seenfirst';

/**
 * The service hands out the keys of people, and could hand out its own. So this device remembers with whose keys a chat has begun, and
 * the first message with another one says so.
 */

/** The key of the other person when this device began to watch the chat, and the newest message of that moment. */
interface Start {
  key: string;
  id: number;
}

/** The other person's key as the envelope names it. */
function keyOn({ text = '', sender }: Message): string {
  try {
    const { s, r } = JSON.parse(text);
    return String((isMe(sender) ? r : s).x);
  } catch {
    return '';
  }
}

/** Whether this is the first message for or from another key of the other person. `key` is the one that has opened it. */
export async function hasNewKey(chatId: number, id: number, key: string): Promise<boolean> {
  const name = `keys ${state.me?.id} ${chatId}`;
  const newest = state.msgs.get(chatId)?.findLast((message) => message.type === 'enc' && message.id);
  const start = await seenFirst<Start>(name, newest?.id && newest.id > id ? { key: keyOn(newest), id: newest.id } : { key, id });
  return id > start.id && key !== start.key && (await seenFirst(`${name} ${key}`, id)) === id;
}

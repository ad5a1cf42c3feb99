import type { Message, SendBody } from '#common/types';
import { isUnanswered } from '#core/api';
import { after } from '#core/async';
import { postToChat } from '#core/chats/opentopics';
import { beforeEnd } from '#core/ending';
import { socket } from '#core/net/socket';
import { nextConnection } from '#core/net/untilanswered';
import { isMe } from '#core/state';
import { dropReturned } from '../composer/drafts';
import type { ChatView } from '../view';

/** How long a message whose answer was lost waits for the connection, in ms. Until then, its words are nowhere but in this page. */
const PATIENCE = 20_000;
const AGAIN_AFTER = 1000;

/** Waits for a connection. False when none comes in time, or the page ends. */
const isConnected = (within: number): Promise<boolean> =>
  new Promise((resolve) => {
    const life = new AbortController();
    const end = (found: boolean) => {
      life.abort();
      keep();
      resolve(found);
    };
    const keep = beforeEnd(() => end(false));
    after(within, () => end(false), life.signal);
    void nextConnection(life.signal, AGAIN_AFTER).then(() => end(true));
  });

/** Sends a message. When the answer is lost, it asks again: the service takes each `key` once, and answers as it did first. */
export async function postSurely(chatId: number, body: SendBody): Promise<Message> {
  // What is sent without a connection doesn't arrive.
  const mayArrive = socket.connected;
  for (const until = Date.now() + PATIENCE; ; )
    try {
      return await postToChat(chatId, body, { once: true });
    } catch (error) {
      if (!mayArrive || !isUnanswered(error) || !(await isConnected(until - Date.now()))) throw error;
    }
}

/** Texts that have returned to the field although they may have arrived, by the keys of their messages. */
const returned = new Map<string, string>();

export function noteReturned(key: string, text: string | undefined, error: unknown): void {
  if (text && isUnanswered(error)) returned.set(key, text);
}

/** Takes a text out of the field again when its message turns out to have arrived. */
export function foundAfterAll(view: ChatView, { key = '', sender }: Message): void {
  const text = isMe(sender) && returned.get(key);
  if (!text) return;
  returned.delete(key);
  dropReturned(view, text);
}

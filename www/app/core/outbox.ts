import * as answers from './answers';
import { ApiError, api, isUnanswered } from './api';
import { debounce } from './async';
import { bus } from './bus';
import { PAGE } from './history';
import { resolvePending } from './messages';
import { openTopics, postToChat, savedFolders } from './opentopics';
import { addPending, expectAnswer, failPending, isAnswerTo, newestKnown } from './pending';
import { socket } from './socket';
import { state } from './state';
import type { Message, SendBody } from './types';
import { allTexts, chatsWithTexts, firstText, forgetText, keepText, keysIn, onForgotten, type WaitingText } from './waitingtexts';

type Outcome = 'sent' | 'queued' | ApiError;

const RETRY_AFTER = 5000;

/** The pending rows of the texts in this tab, and who waits to hear what became of them. */
const rows = new Map<string, number>();
const callers = new Map<string, (outcome: Outcome) => void>();

/** Chats whose texts this tab is sending. */
const sending = new Set<number>();

let lastMoment = 0;

function newKey(): string {
  lastMoment = Math.max(Date.now(), lastMoment + 1);
  return `${lastMoment}-${Math.random()}`;
}

/**
 * Shows a text at once and sends it. Resolves to "queued" when there is no connection: the text then goes out by itself
 * when there is one again. Rejects with the service's refusal; the row is gone by then. A message whose files had to be
 * uploaded first brings its row.
 */
export async function postText(chatId: number, body: SendBody, copy: Partial<Message> = {}, row?: Message): Promise<'sent' | 'queued'> {
  const topic = openTopics.get(chatId);
  const key = newKey();
  const waiting: WaitingText = {
    key,
    userId: state.me?.id ?? 0,
    chatId,
    // It lands where it was written, wherever the user is when it goes out.
    body: { topic_id: topic ?? 0, saved_folder: savedFolders.get(chatId) ?? null, key, ...body },
    copy: { type: body.type, text: body.text, topic_id: topic, created_at: Date.now(), key, ...copy },
  };
  keepText(waiting);
  if (row) {
    row.key = key;
    rows.set(key, row.temp as number);
  }
  show(waiting);
  const outcome = await new Promise<Outcome>((tell) => {
    callers.set(key, tell);
    sendTexts(chatId);
  });
  if (outcome instanceof ApiError) throw outcome;
  return outcome;
}

function show({ key, chatId, copy, above = Number.POSITIVE_INFINITY }: WaitingText): void {
  if (!rows.has(key)) rows.set(key, addPending(chatId, copy, above).temp as number);
}

/** Shows the texts that an earlier visit left waiting. Needs the signed-in user. */
export const restoreOutbox = (): void => allTexts().forEach(show);

/** Sends what waits for a connection. */
export const flushOutbox = (): void => chatsWithTexts().forEach(sendTexts);

const flushSoon = debounce(RETRY_AFTER, flushOutbox);

function sendTexts(chatId: number): void {
  if (sending.has(chatId)) return;
  sending.add(chatId);
  const run = () => sendInOrder(chatId);
  // Two tabs never send the texts of one chat at the same time. A plain-http page has no such locks.
  void (navigator.locks ? navigator.locks.request(`quorvex-outbox-${chatId}`, run) : run());
}

async function sendInOrder(chatId: number): Promise<void> {
  for (let waiting = firstText(chatId); waiting; waiting = firstText(chatId)) {
    show(waiting);
    try {
      const message = await deliver(waiting);
      if (message) resolvePending(rows.get(waiting.key) ?? 0, message);
      done(waiting, 'sent');
    } catch (error) {
      if (isUnanswered(error)) break;
      failPending(chatId, rows.get(waiting.key) ?? 0);
      const { message } = error as ApiError;
      const { type, text } = waiting.body;
      if (!done(waiting, error as ApiError))
        bus.emit('outbox:refused', { chatId, text: type === 'text' ? text : undefined, error: message });
    }
  }
  sending.delete(chatId);
  const left = keysIn(chatId);
  for (const key of left) tell(key, 'queued');
  // A channel that stands opens no second time to start the next try.
  if (left.length && socket.connected) flushSoon();
}

/** Answers the service's message, or nothing when it arrived by another way meanwhile. */
async function deliver(waiting: WaitingText): Promise<Message | undefined> {
  const { key, chatId, body } = waiting;
  // Where a request breaks, the service is asked first: another address may belong to the one that took the text.
  const post = () => postToChat(chatId, body, { once: true });
  if (waiting.above === undefined) {
    waiting.above = newestKnown(chatId);
    keepText(waiting);
    expectAnswer(rows.get(key) ?? 0, waiting.above);
    try {
      return await post();
    } catch (error) {
      if (!isUnanswered(error)) throw error;
    }
  }
  const taken = await findTaken(waiting, waiting.above);
  return taken ?? (rows.has(key) ? post() : undefined);
}

/** Finds what the service made of a text whose answer got lost: among the newest messages or, in a busy chat, after those it followed. */
async function findTaken(waiting: WaitingText, above: number): Promise<Message | undefined> {
  const { chatId, copy, key } = waiting;
  const topic = copy.topic_id === undefined ? '' : `&topic=${copy.topic_id}`;
  const look = (query: string) => api.get(`/api/chats/${chatId}/messages?${query}${topic}`, { as: answers.messages });
  const newest = await look(`limit=${PAGE}`);
  const reaches = !above || newest.length < PAGE || (newest[0].id ?? 0) <= above;
  const found = [...(reaches ? [] : await look(`around=${above}`)), ...newest].find((message) => isAnswerTo(message, copy, above));
  const last = newest.at(-1)?.id;
  if (!found && last && rows.has(key)) keepText({ ...waiting, above: last });
  return found;
}

/** Forgets a text whose fate is known. Answers whether somebody waited to hear it. */
function done(text: Pick<WaitingText, 'userId' | 'chatId' | 'key'>, outcome: Outcome): boolean {
  rows.delete(text.key);
  forgetText(text);
  return tell(text.key, outcome);
}

function tell(key: string, outcome: Outcome): boolean {
  const caller = callers.get(key);
  callers.delete(key);
  caller?.(outcome);
  return !!caller;
}

// The user's own message may arrive before the answer to the request, or without one: then its text is done.
bus.on('msg:replace', ({ temp, msg }) => {
  for (const [key, row] of rows) if (row === temp) done({ userId: state.me?.id ?? 0, chatId: msg.chat_id, key }, 'sent');
});

onForgotten((text) => {
  // If the service took it, its message has a moment to take the place of the row.
  setTimeout(() => {
    const row = rows.get(text.key);
    if (!row) return;
    failPending(text.chatId, row);
    done(text, 'sent');
  }, 1000);
});

bus.on('ws:open', flushOutbox);
addEventListener('online', () => setTimeout(flushOutbox, 1500));

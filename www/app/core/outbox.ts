import { ApiError, api, isUnanswered } from './api';
import { debounce } from './async';
import { bus } from './bus';
import { PAGE } from './history';
import { ls } from './ls';
import { resolvePending } from './messages';
import { openTopics, postToChat, savedFolders } from './opentopics';
import { addPending, failPending, isAnswerTo, newestKnown } from './pending';
import { socket } from './socket';
import { state } from './state';
import type { Message, SendBody } from './types';

/**
 * A text on its way. It is kept on the device from the moment it is written until the service has it, so that neither a
 * reload nor a broken connection loses it. The texts of a chat go out one after another.
 */
interface Entry {
  /** Tells the text apart in every tab and after a restart. In alphabetical order, the texts are in theirs. */
  key: string;
  userId: number;
  chatId: number;
  body: SendBody;
  /** What its row shows while it waits. */
  copy: Partial<Message> & Pick<Message, 'type'>;
  /** The newest message that can't be this text, since it was there before. */
  above: number;
  /** A request went out: the service may have the text, whatever became of the answer. */
  tried: boolean;
}

type Outcome = 'sent' | 'queued' | ApiError;

const ANSWER_WITHIN = 30_000;
const RETRY_AFTER = 5000;

/** The pending rows of the texts in this tab, and who waits to hear what became of them. */
const rows = new Map<string, number>();
const callers = new Map<string, (outcome: Outcome) => void>();

/** Chats whose texts this tab is sending. */
const sending = new Set<number>();

/** Each text lies under a key of its own: tabs that write at the same moment would overwrite each other's list. */
const KEYS = 'outbox_';

/** What local storage has no room for waits here at least. */
const unsaved = new Map<string, Entry>();

function entries(): Entry[] {
  const saved = ls.keys(KEYS).map((place) => ls.get<Entry | null>(place));
  const all = [...saved, ...unsaved.values()].filter((entry) => entry !== null && entry.userId === state.me?.id) as Entry[];
  return all.sort((a, b) => (a.key < b.key ? -1 : 1));
}

const entriesOf = (chatId: number): Entry[] => entries().filter((entry) => entry.chatId === chatId);

function keep(entry: Entry): void {
  if (!unsaved.has(entry.key)) ls.set(KEYS + entry.key, entry);
  if (!ls.get(KEYS + entry.key)) unsaved.set(entry.key, entry);
}

function forget(key: string): void {
  ls.del(KEYS + key);
  unsaved.delete(key);
}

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
  const entry: Entry = {
    key,
    userId: state.me?.id ?? 0,
    chatId,
    // It lands where it was written, wherever the user is when it goes out.
    body: { topic_id: topic ?? 0, saved_folder: savedFolders.get(chatId) ?? null, key, ...body },
    copy: { type: body.type, text: body.text, topic_id: topic, created_at: Date.now(), key, ...copy },
    above: newestKnown(chatId),
    tried: false,
  };
  keep(entry);
  if (row) {
    row.key = key;
    rows.set(key, row.temp as number);
  }
  show(entry);
  const outcome = await new Promise<Outcome>((tell) => {
    callers.set(entry.key, tell);
    sendTexts(chatId);
  });
  if (outcome instanceof ApiError) throw outcome;
  return outcome;
}

function show({ key, chatId, copy, above }: Entry): void {
  if (!rows.has(key)) rows.set(key, addPending(chatId, copy, above).temp as number);
}

/** Shows the texts that an earlier visit left waiting. Needs the signed-in user. */
export const restoreOutbox = (): void => entries().forEach(show);

/** Sends what waits for a connection. */
export function flushOutbox(): void {
  for (const chatId of new Set(entries().map((entry) => entry.chatId))) sendTexts(chatId);
}

const flushSoon = debounce(RETRY_AFTER, flushOutbox);

function sendTexts(chatId: number): void {
  if (sending.has(chatId)) return;
  sending.add(chatId);
  const run = () => sendInOrder(chatId);
  // Two tabs never send the texts of one chat at the same time. A plain-http page has no such locks.
  void (navigator.locks ? navigator.locks.request(`quorvex-outbox-${chatId}`, run) : run());
}

async function sendInOrder(chatId: number): Promise<void> {
  const left = () => entriesOf(chatId);
  for (let entry = left()[0]; entry; entry = left()[0]) {
    show(entry);
    try {
      const message = await deliver(entry);
      if (message) resolvePending(rows.get(entry.key) ?? 0, message);
      done(entry, 'sent', message?.id);
    } catch (error) {
      if (isUnanswered(error)) break;
      failPending(chatId, rows.get(entry.key) ?? 0);
      const { message } = error as ApiError;
      const { type, text } = entry.body;
      if (!done(entry, error as ApiError)) bus.emit('outbox:refused', { chatId, text: type === 'text' ? text : undefined, error: message });
    }
  }
  sending.delete(chatId);
  for (const { key } of left()) tell(key, 'queued');
  // A channel that stands opens no second time to start the next try.
  if (left().length && socket.connected) flushSoon();
}

/** Answers the service's message, or nothing when it arrived by another way meanwhile. */
async function deliver(entry: Entry): Promise<Message | undefined> {
  // Where a request breaks, the service is asked first: another address may belong to the one that took the text.
  const post = () => postToChat(entry.chatId, entry.body, { once: true, signal: AbortSignal.timeout(ANSWER_WITHIN) });
  if (!entry.tried) {
    keep({ ...entry, tried: true });
    try {
      return await post();
    } catch (error) {
      if (!isUnanswered(error)) throw error;
    }
  }
  const taken = await findTaken(entry);
  return taken ?? (rows.has(entry.key) ? post() : undefined);
}

/** Finds what the service made of a text whose answer got lost: among the newest messages or, in a busy chat, after those it followed. */
async function findTaken(entry: Entry): Promise<Message | undefined> {
  const { chatId, copy, above } = entry;
  const topic = copy.topic_id === undefined ? '' : `&topic=${copy.topic_id}`;
  const look = (query: string) =>
    api.get<Message[]>(`/api/chats/${chatId}/messages?${query}${topic}`, { signal: AbortSignal.timeout(ANSWER_WITHIN) });
  const newest = await look(`limit=${PAGE}`);
  const reaches = !above || newest.length < PAGE || (newest[0].id ?? 0) <= above;
  const found = [...(reaches ? [] : await look(`around=${above}`)), ...newest].find((message) => isAnswerTo(message, copy, above));
  const last = newest.at(-1)?.id;
  if (!found && last && rows.has(entry.key)) keep({ ...entry, above: last });
  return found;
}

/** Forgets a text whose fate is known. Answers whether somebody waited to hear it. */
function done({ key, chatId }: Pick<Entry, 'key' | 'chatId'>, outcome: Outcome, messageId?: number | null): boolean {
  rows.delete(key);
  forget(key);
  // What the service made of this text can't be the next one with the same words.
  for (const entry of messageId ? entriesOf(chatId) : []) if (entry.above < messageId!) keep({ ...entry, above: messageId! });
  return tell(key, outcome);
}

function tell(key: string, outcome: Outcome): boolean {
  const caller = callers.get(key);
  callers.delete(key);
  caller?.(outcome);
  return !!caller;
}

// The user's own message may arrive before the answer to the request, or without one: then its text is done.
bus.on('msg:replace', ({ temp, msg }) => {
  for (const [key, row] of rows) if (row === temp) done({ key, chatId: msg.chat_id }, 'sent', msg.id);
});

// Another tab is done with a text. If the service took it, its message has a moment to take the place of the row.
addEventListener('storage', ({ key, oldValue, newValue }) => {
  if (!key?.includes(KEYS) || newValue || !oldValue) return;
  const entry = JSON.parse(oldValue) as Entry;
  setTimeout(() => {
    const row = rows.get(entry.key);
    if (!row) return;
    failPending(entry.chatId, row);
    done(entry, 'sent');
  }, 1000);
});

bus.on('ws:open', flushOutbox);
addEventListener('online', () => setTimeout(flushOutbox, 1500));

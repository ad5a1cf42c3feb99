import { ApiError, api, openTopics, savedFolders } from './api';
import { debounce } from './async';
import { bus } from './bus';
import { ls } from './ls';
import { addPending, failPending, isAnswerTo, newestKnown, PAGE, resolvePending } from './messages';
import { socket } from './socket';
import { state } from './state';
import type { Message, SendBody } from './types';

/**
 * A text on its way. It is kept on the device from the moment it is written until the service has it, so that neither a
 * reload nor a broken connection loses it. The texts of a chat go out one after another.
 */
interface Entry {
  /** Tells the text apart in every tab and after a restart. */
  key: string;
  userId: number;
  chatId: number;
  body: SendBody;
  /** What its row shows while it waits. */
  copy: Partial<Message> & Pick<Message, 'type'>;
  /** The newest message that can't be this text, since it was there before. */
  above: number;
  /** A request went out: the service may have the text, whatever became of the answer. */
  tried?: boolean;
}

type Outcome = 'sent' | 'queued' | ApiError;

const ANSWER_WITHIN = 30_000;
const RETRY_AFTER = 5000;

/** What local storage has no room for waits here at least. */
let unsaved: Entry[] = [];

/** The pending rows of the texts in this tab, and who waits to hear what became of them. */
const rows = new Map<string, number>();
const callers = new Map<string, (outcome: Outcome) => void>();

/** Chats whose texts this tab is sending. */
const sending = new Set<number>();

/** Tells the other tabs which texts the service refused. Those that it took reach them as messages. */
const refusals = new BroadcastChannel('quorvex-outbox');

const saved = (): Entry[] => ls.get<Entry[]>('outbox', []);
const entries = (): Entry[] => [...saved(), ...unsaved].filter((entry) => entry.userId === state.me?.id);

function add(entry: Entry): void {
  ls.set('outbox', [...saved(), entry]);
  if (!saved().some(({ key }) => key === entry.key)) unsaved.push(entry);
}

function change(edit: (entry: Entry) => Entry | null): void {
  const edited = (list: Entry[]) => list.map(edit).filter((entry) => entry !== null);
  ls.set('outbox', edited(saved()));
  unsaved = edited(unsaved);
}

/**
 * Shows a text at once and sends it. Resolves to "queued" when there is no connection: the text then goes out by itself
 * when there is one again. Rejects with the service's refusal; the row is gone by then. A message whose files had to be
 * uploaded first brings its row.
 */
export async function postText(chatId: number, body: SendBody, copy: Partial<Message> = {}, row?: number): Promise<'sent' | 'queued'> {
  const topic = openTopics.get(chatId);
  const key = `${Date.now()}-${Math.random()}`;
  const entry: Entry = {
    key,
    userId: state.me?.id ?? 0,
    chatId,
    // It lands where it was written, wherever the user is when it goes out.
    body: { topic_id: topic ?? 0, saved_folder: savedFolders.get(chatId) ?? null, key, ...body },
    copy: { type: body.type, text: body.text, topic_id: topic, created_at: Date.now(), ...copy },
    above: newestKnown(chatId),
  };
  add(entry);
  if (row) rows.set(entry.key, row);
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
  const left = () => entries().filter((entry) => entry.chatId === chatId);
  for (let entry = left()[0]; entry; entry = left()[0]) {
    show(entry);
    try {
      const message = await deliver(entry);
      if (message) resolvePending(rows.get(entry.key) ?? 0, message);
      done(entry, 'sent', message?.id);
    } catch (error) {
      if (isUnanswered(error)) break;
      failPending(chatId, rows.get(entry.key) ?? 0);
      refusals.postMessage({ key: entry.key, chatId });
      done(entry, error as ApiError);
    }
  }
  sending.delete(chatId);
  for (const { key } of left()) tell(key, 'queued');
  // A channel that stands opens no second time to start the next try.
  if (left().length && socket.connected) flushSoon();
}

/** Whether nothing is known of the text's fate: no answer, a gateway's word that the service is away, a session that ended. */
const isUnanswered = (error: unknown): boolean =>
  !(error instanceof ApiError) || !error.status || [401, 502, 503, 504].includes(error.status);

/** Answers the service's message, or nothing when it arrived by another way meanwhile. */
async function deliver(entry: Entry): Promise<Message | undefined> {
  // Where a request breaks, the service is asked first: another address may belong to the one that took the text.
  const post = () =>
    api.post<Message>(`/api/chats/${entry.chatId}/messages`, entry.body, { once: true, signal: AbortSignal.timeout(ANSWER_WITHIN) });
  if (!entry.tried) {
    change((other) => (other.key === entry.key ? { ...other, tried: true } : other));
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
async function findTaken({ key, chatId, copy, above }: Entry): Promise<Message | undefined> {
  const topic = copy.topic_id === undefined ? '' : `&topic=${copy.topic_id}`;
  const look = (query: string) =>
    api.get<Message[]>(`/api/chats/${chatId}/messages?${query}${topic}`, { signal: AbortSignal.timeout(ANSWER_WITHIN) });
  const newest = await look(`limit=${PAGE}`);
  const reaches = !above || newest.length < PAGE || (newest[0].id ?? 0) <= above;
  const found = [...(reaches ? [] : await look(`around=${above}`)), ...newest].find((message) => isAnswerTo(message, copy, above));
  const last = newest.at(-1)?.id;
  if (!found && last) change((entry) => (entry.key === key ? { ...entry, above: last } : entry));
  return found;
}

/** Forgets a text whose fate is known. */
function done({ key, chatId }: Pick<Entry, 'key' | 'chatId'>, outcome: Outcome, messageId?: number | null): void {
  rows.delete(key);
  change((entry) => {
    if (entry.key === key) return null;
    // What the service made of this text can't be the next one with the same words.
    return messageId && entry.chatId === chatId ? { ...entry, above: Math.max(entry.above, messageId) } : entry;
  });
  if (!tell(key, outcome) && outcome instanceof ApiError) bus.emit('outbox:refused', outcome.message);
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

refusals.onmessage = ({ data: { key, chatId } }: MessageEvent<Pick<Entry, 'key' | 'chatId'>>) => {
  const temp = rows.get(key);
  rows.delete(key);
  if (temp) failPending(chatId, temp);
};

bus.on('ws:open', flushOutbox);
addEventListener('online', () => setTimeout(flushOutbox, 1500));

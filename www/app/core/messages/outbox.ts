import type { Message, SendBody } from '#common/types';
import * as answers from '../answers';
import { ApiError, api, isUnanswered } from '../api';
import { debounce } from '../async';
import { bus } from '../bus';
import { openTopics, postToChat, savedFolders } from '../chats/opentopics';
import { placeNow } from '../chats/order';
import { inOneTab } from '../device/onetab';
import { socket } from '../net/socket';
import { cancelUpload, uploadJobs } from '../net/uploadjobs';
import { state } from '../state';
import { atLatestNow } from '../wishes';
import './givenback';
import { PAGE } from './history';
import { resolvePending } from './messages';
import { addPending, expectAnswer, failPending, isAnswerTo, newestKnown } from './pending';
import {
  allTexts,
  chatsWithTexts,
  findText,
  forgetText,
  keepText,
  keysIn,
  type Named,
  onForgotten,
  type WaitingText,
} from './waitingtexts';

type Outcome = 'sent' | 'queued' | ApiError;

const RETRY_AFTER = 5000;

/** The pending rows of what waits, and who waits to hear what became of it. */
const rows = new Map<string, Message>();
const tempOf = (key: string): number => rows.get(key)?.temp ?? 0;
const callers = new Map<string, (outcome: Outcome) => void>();

/** Chats whose texts this tab is sending. */
const sending = new Set<number>();

/** Files on their way to the service. */
interface Upload {
  /** The connection over which they began to go; none, when they had to wait for one. */
  session: number;
  over: AbortController;
}

/** By the key of their message. */
const uploads = new Map<string, Upload>();

/** Texts wait for so many ms behind a message whose files had to wait for the connection, too. */
const PATIENCE = 30_000;

let lastMoment = 0;

function newKey(): string {
  lastMoment = Math.max(Date.now(), lastMoment + 1);
  return `${lastMoment}-${Math.random()}`;
}

function writeDown(chatId: number, body: SendBody, copy: Partial<Message>, more?: Pick<WaitingText, 'files'>): WaitingText {
  const topic = openTopics.get(chatId);
  const key = newKey();
  const waiting: WaitingText = {
    key,
    userId: state.me?.id ?? 0,
    chatId,
    // It lands where it was written, wherever the user is when it goes out.
    body: { topic_id: topic ?? 0, saved_folder: savedFolders.get(chatId) ?? null, key, ...body },
    copy: { type: body.type, text: body.text, topic_id: topic, created_at: Date.now(), key, ...copy },
    place: placeNow(),
    ...more,
  };
  keepText(waiting);
  return waiting;
}

/**
 * Shows a text at once and sends it. Resolves to "queued" when there is no connection: the text then goes out by itself
 * when there is one again. Rejects with the service's refusal; the row is gone by then.
 */
export async function postText(chatId: number, body: SendBody, copy: Partial<Message> = {}): Promise<'sent' | 'queued'> {
  const waiting = writeDown(chatId, body, copy);
  show(waiting);
  return goOut(waiting);
}

async function goOut({ key, chatId }: WaitingText): Promise<'sent' | 'queued'> {
  const outcome = await new Promise<Outcome>((tell) => {
    callers.set(key, tell);
    sendTexts(chatId);
  });
  if (outcome instanceof ApiError) throw outcome;
  return outcome;
}

/** Shows a message whose files have to be uploaded first, and keeps its place among the texts. Its row may show more than is kept. */
export function holdPlace(chatId: number, body: SendBody, copy: Partial<Message>, shown: Partial<Message>): WaitingText {
  const waiting = writeDown(chatId, body, copy, { files: true });
  follow(waiting, socket.connected ? socket.session : -1);
  show(waiting, shown);
  return waiting;
}

/** The files are with the service: the message goes out as the texts do. */
export function postUploaded(waiting: WaitingText, media: Message['media'], sent_url?: string): Promise<'sent' | 'queued'> {
  const { files: _, ...text } = waiting;
  Object.assign(text.body, { media });
  Object.assign(text.copy, { media, sent_url });
  keepText(text);
  endFiles(text.key);
  return goOut(text);
}

let ended = false;
bus.on('page:end', () => {
  ended = true;
});

/** The message doesn't go out. One that only the end of the page breaks off stays written down, for the next start. */
export function takeBack(waiting: WaitingText): void {
  failPending(waiting.chatId, tempOf(waiting.key));
  if (!ended) done(waiting, 'sent');
}

/** Looks after files that are on their way. Those that nobody in this tab has begun to send go on from what is kept of them. */
function follow(waiting: WaitingText, session?: number): Upload {
  const known = uploads.get(waiting.key);
  if (known) return known;
  const upload = { session: session ?? -1, over: new AbortController() };
  uploads.set(waiting.key, upload);
  if (session === undefined) bus.emit('outbox:files', waiting);
  return upload;
}

/** This tab doesn't look after the files of a message any longer. */
export function endFiles(key: string): void {
  uploads.get(key)?.over.abort();
  uploads.delete(key);
}

/** The row of what waits. */
export function show(waiting: WaitingText, shown?: Partial<Message>): Message {
  const { key, chatId, copy, above = Number.POSITIVE_INFINITY, place } = waiting;
  let row = rows.get(key);
  if (!row) rows.set(key, (row = addPending(chatId, { ...copy, ...shown }, above, place)));
  return row;
}

/** Goes on with what was written down. Should it have been refused, it is tried once more. */
export function takeUp({ refused, ...waiting }: WaitingText): void {
  if (refused) keepText(waiting);
  show(waiting);
  if (waiting.files) follow(waiting);
}

/** Sends what waits for a connection. */
export const flushOutbox = (): void => chatsWithTexts().forEach(sendTexts);

/** Shows what an earlier visit left waiting, and sends it where the connection was there first. Needs the signed-in user. */
export function restoreOutbox(): void {
  allTexts().forEach(takeUp);
  if (socket.connected) flushOutbox();
}

const flushSoon = debounce(RETRY_AFTER, flushOutbox);

/**
 * Sends into a chat when nothing else is on its way there, from another tab neither: what is no text, as a poll or a throw of
 * dice, stands where it was sent among the texts.
 */
export const inLine = <T>(chatId: number, send: () => Promise<T>): Promise<T> => atLatestNow(send, (begin) => alone(chatId, begin));

const alone = <T>(chatId: number, work: () => Promise<T>): Promise<T> => inOneTab(`outbox-${chatId}`, work);

function sendTexts(chatId: number): void {
  if (sending.has(chatId)) return;
  sending.add(chatId);
  // What still waits lies on the device, for the next start.
  void alone(chatId, () => sendInOrder(chatId));
}

/**
 * What is next in a chat: the oldest text that can go out, or files before it that have waited for the connection as it did.
 * Those that began to go over this connection are passed.
 */
function nextIn(chatId: number): WaitingText | Upload | null {
  for (const key of keysIn(chatId)) {
    const waiting = findText({ userId: state.me?.id ?? 0, chatId, key });
    if (waiting?.refused) continue;
    if (waiting && !waiting.files) return waiting;
    const upload = waiting && follow(waiting);
    if (upload && upload.session !== socket.session) return socket.connected ? upload : null;
  }
  return null;
}

/** Resolves when the files are over, or have held up others for long enough. */
async function giveTime(upload: Upload): Promise<void> {
  await new Promise<void>((go) => {
    upload.over.signal.addEventListener('abort', () => go());
    setTimeout(go, PATIENCE);
  });
  upload.session = socket.session;
}

async function sendInOrder(chatId: number): Promise<void> {
  let broken = false;
  for (let next = nextIn(chatId); next && !broken; next = nextIn(chatId)) {
    if ('over' in next) await giveTime(next);
    else broken = !(await send(next));
  }
  sending.delete(chatId);
  for (const key of keysIn(chatId)) tell(key, 'queued');
  // The connection may stand although a request broke. Nothing else would start the next try then.
  if (broken && socket.connected) flushSoon();
}

/** Sends a text, and answers whether its fate is known. */
async function send(waiting: WaitingText): Promise<boolean> {
  const { key, chatId, body } = waiting;
  show(waiting);
  try {
    const message = await deliver(waiting);
    if (message) resolvePending(tempOf(key), message);
    done(waiting, 'sent');
  } catch (error) {
    if (isUnanswered(error)) return false;
    failPending(chatId, tempOf(key));
    const { message } = error as ApiError;
    const { type, text, reply_to, quote } = body;
    if (done(waiting, error as ApiError)) return true;
    if (waiting.copy.sent_url) {
      keepText({ ...waiting, refused: true });
      bus.emit('outbox:held', { waiting, error: message });
    } else
      bus.emit('outbox:refused', {
        chatId,
        topic: waiting.copy.topic_id ?? undefined,
        error: message,
        ...(type === 'text' && { text, reply_to, quote }),
      });
  }
  return true;
}

/** Answers the service's message, or nothing when it arrived by another way meanwhile. */
async function deliver(waiting: WaitingText): Promise<Message | undefined> {
  const { key, chatId, body } = waiting;
  // Where a request breaks, the service is asked first: another address may belong to the one that took the text.
  const post = () => postToChat(chatId, body, { once: true });
  if (waiting.above === undefined) {
    waiting.above = newestKnown(chatId);
    keepText(waiting);
    expectAnswer(tempOf(key), waiting.above);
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
function done(text: Named, outcome: Outcome): boolean {
  forgetText(text);
  return letGo(text.key, outcome);
}

function letGo(key: string, outcome: Outcome): boolean {
  rows.delete(key);
  endFiles(key);
  return tell(key, outcome);
}

function tell(key: string, outcome: Outcome): boolean {
  const caller = callers.get(key);
  callers.delete(key);
  caller?.(outcome);
  return !!caller;
}

/** Nobody wants it sent any more. Another tab may be about it, and will hear. */
function drop(chatId: number, key: string): void {
  const temp = tempOf(key);
  if (uploadJobs.has(temp)) return cancelUpload(temp);
  failPending(chatId, temp);
  done({ userId: state.me?.id ?? 0, chatId, key }, 'sent');
}

/** The user takes back a message whose files are still on their way. */
export function cancelSend(temp: number): void {
  const row = [...rows.values()].find((one) => one.temp === temp);
  if (row?.key) drop(row.chat_id, row.key);
  else cancelUpload(temp);
}

bus.on('chat_removed', (chatId) => {
  for (const key of keysIn(chatId)) drop(chatId, key);
});

// The user's own message may arrive before the answer to the request, or without one: then its text is done.
bus.on('msg:replace', ({ temp, msg }) => {
  for (const [key, row] of rows) if (row.temp === temp) done({ userId: state.me?.id ?? 0, chatId: msg.chat_id, key }, 'sent');
});

onForgotten((text) => {
  if (text.files) cancelUpload(tempOf(text.key));
  // If the service took it, its message has a moment to take the place of the row.
  setTimeout(() => {
    const again = findText(text);
    // Refused there, it may have been written down anew: to be tried again, or for its sender to decide.
    if (!rows.has(text.key) || (again && !again.refused)) return;
    failPending(text.chatId, tempOf(text.key));
    letGo(text.key, 'sent');
  }, 1000);
});

bus.on('ws:open', flushOutbox);
addEventListener('online', () => setTimeout(flushOutbox, 1500));

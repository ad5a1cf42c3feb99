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

/** A text that is older when it goes out, in ms, has waited: many of them may come at once, and are no flooding. */
const FRESH = 3000;
const hasWaited = ({ copy }: WaitingText): boolean => !!copy.sent_url || Date.now() - (copy.created_at ?? 0) > FRESH;

/** The pending rows of waiting texts, and the callbacks of `postText`, both by key. */
const rows = new Map<string, Message>();
const tempOf = (key: string): number => rows.get(key)?.temp ?? 0;
const callers = new Map<string, (outcome: Outcome) => void>();

const sending = new Set<number>();

/** The files of a message on their way to the service. */
interface Upload {
  /** The connection over which the upload began, or -1 if it had to wait for one. */
  session: number;
  over: AbortController;
}

const uploads = new Map<string, Upload>();

/** How long texts wait behind a message whose upload had to wait for the connection, too, in ms. */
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
    // The text stays in the topic and folder where it was written, even if another one is open when it is sent.
    body: { topic_id: topic ?? 0, saved_folder: savedFolders.get(chatId) ?? null, key, ...body },
    copy: { type: body.type, text: body.text, topic_id: topic, created_at: Date.now(), key, ...copy },
    place: placeNow(),
    ...more,
  };
  keepText(waiting);
  return waiting;
}

/**
 * Shows a text at once and sends it. Resolves to "queued" without a connection: the text is then sent with the next one. Rejects when the
 * service refuses; the row is gone by then.
 */
export async function postText(chatId: number, body: SendBody, copy: Partial<Message> = {}): Promise<'sent' | 'queued'> {
  const waiting = writeDown(chatId, body, copy);
  show(waiting);
  return goOut(waiting);
}

async function goOut({ key, chatId }: WaitingText): Promise<'sent' | 'queued'> {
  const outcome = await new Promise<Outcome>((resolve) => {
    callers.set(key, resolve);
    sendTexts(chatId);
  });
  if (outcome instanceof ApiError) throw outcome;
  return outcome;
}

/**
 * Shows a message whose files must be uploaded first, and keeps its place among the texts. `shown` are fields of the row that aren't kept
 * on the device.
 */
export function holdPlace(chatId: number, body: SendBody, copy: Partial<Message>, shown: Partial<Message>): WaitingText {
  const waiting = writeDown(chatId, body, copy, { files: true });
  follow(waiting, socket.connected ? socket.session : -1);
  show(waiting, shown);
  return waiting;
}

/** Sends a message whose files were uploaded. */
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

/** Gives up a message with files. If only the end of the page stopped it, it stays on the device for the next start. */
export function takeBack(waiting: WaitingText): void {
  failPending(waiting.chatId, tempOf(waiting.key));
  if (!ended) done(waiting, 'sent');
}

/** Keeps track of a message's upload. If this tab hasn't begun it, `outbox:files` has it go on with the files on the device. */
function follow(waiting: WaitingText, session?: number): Upload {
  const known = uploads.get(waiting.key);
  if (known) return known;
  const upload = { session: session ?? -1, over: new AbortController() };
  uploads.set(waiting.key, upload);
  if (session === undefined) bus.emit('outbox:files', waiting);
  return upload;
}

export function endFiles(key: string): void {
  uploads.get(key)?.over.abort();
  uploads.delete(key);
}

/** The pending row of a waiting text. */
export function show(waiting: WaitingText, shown?: Partial<Message>): Message {
  const { key, chatId, copy, above = Number.POSITIVE_INFINITY, place } = waiting;
  let row = rows.get(key);
  if (!row) rows.set(key, (row = addPending(chatId, { ...copy, ...shown }, above, place)));
  return row;
}

/** Shows a text from the device again. One that was refused gets another try. */
export function takeUp({ refused, ...waiting }: WaitingText): void {
  if (refused) keepText(waiting);
  show(waiting);
  if (waiting.files) follow(waiting);
}

export const flushOutbox = (): void => chatsWithTexts().forEach(sendTexts);

/** Shows and sends the texts of earlier visits. Needs `state.me`. */
export function restoreOutbox(): void {
  allTexts().forEach(takeUp);
  if (socket.connected) flushOutbox();
}

const flushSoon = debounce(RETRY_AFTER, flushOutbox);

/**
 * Sends when nothing else is on its way into the chat, also from other tabs. So polls, dice and the like keep their place among the
 * texts.
 */
export const inLine = <T>(chatId: number, send: () => Promise<T>): Promise<T> => atLatestNow(send, (begin) => alone(chatId, begin));

const alone = <T>(chatId: number, work: () => Promise<T>): Promise<T> => inOneTab(`outbox-${chatId}`, work);

function sendTexts(chatId: number): void {
  if (sending.has(chatId)) return;
  sending.add(chatId);
  // A text that isn't sent before the page ends lies on the device, for the next start.
  void alone(chatId, () => sendInOrder(chatId));
}

/**
 * The next thing to send in a chat: the oldest text, or an upload before it that had to wait for the connection. Uploads that began over
 * this connection hold up no text.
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

/** Resolves when the upload is over, or has held up the texts for long enough. */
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
  for (const key of keysIn(chatId)) settle(key, 'queued');
  // A request can fail while the realtime channel stands. No `ws:open` would come then.
  if (broken && socket.connected) flushSoon();
}

/** Sends a text. Returns false when nobody knows whether it arrived. */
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

/** Sends a text and returns its message, or nothing when the message arrived by another way. */
async function deliver(waiting: WaitingText): Promise<Message | undefined> {
  const { key, chatId, body } = waiting;
  // `once`: after a broken request, `findTaken` asks first whether the text arrived. Another server might take it a second time.
  const post = () => postToChat(chatId, hasWaited(waiting) ? { ...body, waited: true } : body, { once: true });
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

/**
 * Looks for the message of a text whose answer was lost: among the newest messages and, in a busy chat, around the one that was the
 * newest when it was sent.
 */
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

/** Forgets a text that was sent or refused. Returns whether a caller of `postText` got the outcome. */
function done(text: Named, outcome: Outcome): boolean {
  forgetText(text);
  return letGo(text.key, outcome);
}

function letGo(key: string, outcome: Outcome): boolean {
  rows.delete(key);
  endFiles(key);
  return settle(key, outcome);
}

function settle(key: string, outcome: Outcome): boolean {
  const caller = callers.get(key);
  callers.delete(key);
  caller?.(outcome);
  return !!caller;
}

/** Gives up a text. Other tabs learn it through `onForgotten`. */
function drop(chatId: number, key: string): void {
  const temp = tempOf(key);
  if (uploadJobs.has(temp)) return cancelUpload(temp);
  failPending(chatId, temp);
  done({ userId: state.me?.id ?? 0, chatId, key }, 'sent');
}

/** Cancels a message whose files are still being uploaded. */
export function cancelSend(temp: number): void {
  const row = [...rows.values()].find((one) => one.temp === temp);
  if (row?.key) drop(row.chat_id, row.key);
  else cancelUpload(temp);
}

bus.on('chat_removed', (chatId) => {
  for (const key of keysIn(chatId)) drop(chatId, key);
});

// The message may arrive as a frame, without an answer to its request.
bus.on('msg:replace', ({ temp, msg }) => {
  for (const [key, row] of rows) if (row.temp === temp) done({ userId: state.me?.id ?? 0, chatId: msg.chat_id, key }, 'sent');
});

onForgotten((text) => {
  if (text.files) cancelUpload(tempOf(text.key));
  // Another tab is done with the text. If it was sent, its message arrives in a moment and takes the place of the row.
  setTimeout(() => {
    const again = findText(text);
    // If it was refused in the other tab, it may be on the device again, and its row stays.
    if (!rows.has(text.key) || (again && !again.refused)) return;
    failPending(text.chatId, tempOf(text.key));
    letGo(text.key, 'sent');
  }, 1000);
});

bus.on('ws:open', flushOutbox);
addEventListener('online', () => setTimeout(flushOutbox, 1500));

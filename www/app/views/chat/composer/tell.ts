import { api, isUnanswered } from '#core/api';
import { type Debounced, debounce, ignore } from '#core/async';
import { bus } from '#core/bus';
import { dropMark, isNews, isNothing, isSame, keptIn, knownOf, markNews, newsChats, type Unsent } from '#core/chats/drafts';
import type { Events } from '#core/events';
import { orLater } from '#core/net/resync';
import { inTurn } from '#core/wishes';

/** A draft that was changed in this tab and hasn't reached the service. */
interface News {
  now: Unsent;
  /** The draft on the service; undefined while a request is on its way or its answer was lost. */
  known?: Unsent;
  soon: Debounced;
}

const news = new Map<number, News>();

/** Sends the drafts that an earlier visit of the page didn't get to send. */
export const tellMarked = (): void => {
  for (const chatId of newsChats()) tellDraft(chatId, keptIn(chatId));
};

type Draft = Events['ws:draft'];

/** Sends a draft. If another device has changed it meanwhile, the service keeps that one and answers it. */
async function putDraft(chatId: number, { now, known }: News): Promise<Draft | undefined> {
  const body = { text: now.text, reply_to: now.reply_to ?? null, ...(now.quote && { quote: now.quote }), seen: known?.text };
  const answer = await api.put<Draft | undefined>(`/api/drafts/${chatId}`, body, { keepalive: true });
  return answer?.chat_id ? answer : undefined;
}

/** Sends a draft, and marks the service's copy as unknown until the answer: the page may end before that. */
async function putMarked(chatId: number, draft: News): Promise<Draft | undefined> {
  const { now, known } = draft;
  const sent = putDraft(chatId, draft);
  draft.known = undefined;
  markNews(chatId);
  const other = await sent;
  draft.known = other ? known : now;
  if (news.get(chatId) === draft) markNews(chatId, draft.known);
  return other;
}

function forget(chatId: number): void {
  news.delete(chatId);
  dropMark(chatId);
}

const isKnown = ({ now, known }: News): boolean => !!known && isSame(now, known);

async function sendNewest(chatId: number, draft: News): Promise<void> {
  const { now } = draft;
  const isNewest = () => news.get(chatId) === draft && draft.now === now;
  if (!isNewest()) return;
  // Another tab has changed the draft since, and sends it itself.
  if (!isSame(now, keptIn(chatId))) return dropNews(chatId);
  // When the text was written and sent as a message before the service had its draft, there is nothing to delete there, and
  // a new draft of another device must stay.
  const other = isKnown(draft) ? undefined : await putMarked(chatId, draft);
  // This device and another one have written different drafts: both stay until one is sent.
  if (!isNewest() || (other && !isNothing(now))) return;
  forget(chatId);
  if (other) bus.emit('ws:draft', other);
}

/** Sends a draft to the service when the user pauses, also after the chat was closed. */
export function tellDraft(chatId: number, now: Unsent, known?: Unsent): void {
  const failed = (error: unknown) => (isUnanswered(error) ? orLater(error) : forget(chatId));
  const go = () => void inTurn(`draft ${chatId}`, () => sendNewest(chatId, draft)).catch(failed);
  const draft: News = news.get(chatId) ?? { now, known: isNews(chatId) ? knownOf(chatId) : known, soon: debounce(1200, go) };
  draft.now = now;
  news.set(chatId, draft);
  markNews(chatId, draft.known);
  draft.soon();
}

/** Forgets a change of this tab, since the draft was replaced from elsewhere. */
export function dropNews(chatId: number): void {
  news.get(chatId)?.soon.cancel();
  news.delete(chatId);
}

/** The page is about to end, so the drafts can't wait for their queues. */
function tellAtOnce(how: typeof putDraft): void {
  for (const [chatId, draft] of news) {
    draft.soon.cancel();
    if (!isKnown(draft)) how(chatId, draft).catch(ignore);
  }
}
addEventListener('pagehide', () => tellAtOnce(putMarked));
// The page goes over to another account, which may have the same chat: `putDraft` writes no marks into its storage.
bus.on('page:end', () => {
  tellAtOnce(putDraft);
  news.clear();
});

bus.on('resync', () => {
  for (const { soon } of news.values()) soon();
});

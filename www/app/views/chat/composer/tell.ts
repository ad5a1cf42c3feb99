import { api, isUnanswered } from '#core/api';
import { type Debounced, debounce, ignore } from '#core/async';
import { bus } from '#core/bus';
import { dropMark, isNews, isNothing, isSame, keptIn, knownOf, markNews, newsChats, type Unsent } from '#core/chats/drafts';
import type { Events } from '#core/events';
import { orLater } from '#core/net/resync';
import { inTurn } from '#core/wishes';

/** A draft that was changed in this tab, as long as the service hasn't heard of it. */
interface News {
  now: Unsent;
  /** What the service has; undefined when nobody can say. */
  known?: Unsent;
  soon: Debounced;
}

const news = new Map<number, News>();

/** Tells what an earlier visit had no time for. */
export const tellMarked = (): void => {
  for (const chatId of newsChats()) tellDraft(chatId, keptIn(chatId));
};

type Draft = Events['ws:draft'];

/** Answers the draft of another device, where this one's was made without knowing it: that stays. */
async function send(chatId: number, { now, known }: News): Promise<Draft | undefined> {
  const body = { text: now.text, reply_to: now.reply_to ?? null, ...(now.quote && { quote: now.quote }), seen: known?.text };
  const answer = await api.put<Draft | undefined>(`/api/drafts/${chatId}`, body, { keepalive: true });
  return answer?.chat_id ? answer : undefined;
}

/** The same, and keeps what is known of the service until it answers. */
async function put(chatId: number, draft: News): Promise<Draft | undefined> {
  const { now, known } = draft;
  const sent = send(chatId, draft);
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

async function tell(chatId: number, draft: News): Promise<void> {
  const { now } = draft;
  const isNewest = () => news.get(chatId) === draft && draft.now === now;
  if (!isNewest()) return;
  // Another tab has gone on with it, and will tell.
  if (!isSame(now, keptIn(chatId))) return dropNews(chatId);
  // What was sent before the service heard of it must not wipe out what another device has begun meanwhile.
  const other = isKnown(draft) ? undefined : await put(chatId, draft);
  // Two texts that know nothing of each other stay where they are, until one of them is sent.
  if (!isNewest() || (other && !isNothing(now))) return;
  forget(chatId);
  if (other) bus.emit('ws:draft', other);
}

/** Tells the service of a draft when the user pauses. Leaving the chat doesn't stop it. */
export function tellDraft(chatId: number, now: Unsent, known?: Unsent): void {
  const failed = (error: unknown) => (isUnanswered(error) ? orLater(error) : forget(chatId));
  const go = () => void inTurn(`draft ${chatId}`, () => tell(chatId, draft)).catch(failed);
  const draft: News = news.get(chatId) ?? { now, known: isNews(chatId) ? knownOf(chatId) : known, soon: debounce(1200, go) };
  draft.now = now;
  news.set(chatId, draft);
  markNews(chatId, draft.known);
  draft.soon();
}

/** The draft was changed elsewhere, and what this tab had to tell is out of date. */
export function dropNews(chatId: number): void {
  news.get(chatId)?.soon.cancel();
  news.delete(chatId);
}

/** Sends all drafts that the service doesn't know yet, without their queues: the page is about to end. */
function tellAtOnce(how: typeof send): void {
  for (const [chatId, draft] of news) {
    draft.soon.cancel();
    if (!isKnown(draft)) how(chatId, draft).catch(ignore);
  }
}
addEventListener('pagehide', () => tellAtOnce(put));
// The device goes over to another account, which may have the same chat: nothing is marked there any more.
bus.on('page:end', () => {
  tellAtOnce(send);
  news.clear();
});

bus.on('resync', () => {
  for (const { soon } of news.values()) soon();
});

import { api, isUnanswered } from '#core/api';
import { type Debounced, debounce } from '#core/async';
import { bus } from '#core/bus';
import { isSame, keptIn, type Unsent } from '#core/chats/drafts';
import { ls } from '#core/ls';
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

const MARK = 'draft_new_';
/** Stands on the device while the service may have an older draft, which may have been sent by now. */
const markOf = (chatId: number): string => MARK + chatId;
export const isNews = (chatId: number): boolean => !!ls.get(markOf(chatId));

/** The chats of whose drafts the service has to hear. */
export const newsChats = (): number[] => ls.keys(MARK).map((key) => Number(key.slice(MARK.length)));

/** Tells what an earlier visit had no time for. */
export const tellMarked = (): void => {
  for (const chatId of newsChats()) tellDraft(chatId, keptIn(chatId));
};

function put(chatId: number, draft: News): Promise<unknown> {
  const { text, reply_to, quote } = draft.now;
  draft.known = undefined;
  return api.put(`/api/drafts/${chatId}`, { text, reply_to: reply_to ?? null, ...(quote && { quote }) }, { keepalive: true });
}

function forget(chatId: number): void {
  news.delete(chatId);
  ls.del(markOf(chatId));
}

const isKnown = ({ now, known }: News): boolean => !!known && isSame(now, known);

async function tell(chatId: number, draft: News): Promise<void> {
  const { now } = draft;
  const isNewest = () => news.get(chatId) === draft && draft.now === now;
  if (!isNewest()) return;
  // Another tab has gone on with it, and will tell.
  if (!isSame(now, keptIn(chatId))) return dropNews(chatId);
  // What was sent before the service heard of it must not wipe out what another device has begun meanwhile.
  if (!isKnown(draft)) {
    await put(chatId, draft);
    draft.known = now;
  }
  if (isNewest()) forget(chatId);
}

/** Tells the service of a draft when the user pauses. Leaving the chat doesn't stop it. */
export function tellDraft(chatId: number, now: Unsent, known?: Unsent): void {
  const failed = (error: unknown) => (isUnanswered(error) ? orLater(error) : forget(chatId));
  const send = () => void inTurn(`draft ${chatId}`, () => tell(chatId, draft)).catch(failed);
  const draft: News = news.get(chatId) ?? { now, known, soon: debounce(1200, send) };
  draft.now = now;
  news.set(chatId, draft);
  ls.set(markOf(chatId), true);
  draft.soon();
}

/** The draft was changed elsewhere, and what this tab had to tell is out of date. */
export function dropNews(chatId: number): void {
  news.get(chatId)?.soon.cancel();
  news.delete(chatId);
}

/** There is no time left for a queue. */
function tellAtOnce(): void {
  for (const [chatId, draft] of news) {
    draft.soon.cancel();
    if (!isKnown(draft)) put(chatId, draft).catch(() => {});
  }
}
// The device goes over to another account, which takes the local copies with it.
bus.on('page:end', tellAtOnce);
addEventListener('pagehide', tellAtOnce);

bus.on('resync', () => {
  for (const { soon } of news.values()) soon();
});

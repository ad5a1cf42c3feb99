import { api, isUnanswered } from '#core/api';
import { type Debounced, debounce } from '#core/async';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { orLater } from '#core/resync';
import { inTurn } from '#core/wishes';

/** A draft that was changed in this tab, as long as the service hasn't heard of it. */
interface News {
  text: string;
  replyTo(): number | null;
  /** What the service has; undefined when nobody can say. */
  known?: string;
  soon: Debounced;
}

const news = new Map<number, News>();

const MARK = 'draft_new_';
/** Stands on the device while the service may have an older draft, which may have been sent by now. */
export const markOf = (chatId: number): string => MARK + chatId;
export const isNews = (chatId: number): boolean => !!ls.get(markOf(chatId));

/** The draft that this device has for a chat. */
export const keptDraft = (chatId: number): string => ls.text(`draft_${chatId}`);

/** Tells what an earlier visit had no time for. */
export const tellMarked = (): void => {
  for (const chatId of ls.keys(MARK).map((key) => Number(key.slice(MARK.length)))) tellDraft(chatId, keptDraft(chatId));
};

function put(chatId: number, draft: News): Promise<unknown> {
  draft.known = undefined;
  return api.put(`/api/drafts/${chatId}`, { text: draft.text, reply_to: draft.replyTo() }, { keepalive: true });
}

function forget(chatId: number): void {
  news.delete(chatId);
  ls.del(markOf(chatId));
}

async function tell(chatId: number, draft: News): Promise<void> {
  const { text } = draft;
  const isNewest = () => news.get(chatId) === draft && draft.text === text;
  if (!isNewest()) return;
  // Another tab has gone on with it, and will tell.
  if (text !== keptDraft(chatId)) return dropNews(chatId);
  // What was sent before the service heard of it must not wipe out what another device has begun meanwhile.
  if (text !== draft.known) {
    await put(chatId, draft);
    draft.known = text;
  }
  if (isNewest()) forget(chatId);
}

/** Tells the service of a draft when the user pauses. Leaving the chat doesn't stop it. */
export function tellDraft(chatId: number, text: string, known?: string, replyTo = (): number | null => null): void {
  const failed = (error: unknown) => (isUnanswered(error) ? orLater(error) : forget(chatId));
  const send = () => void inTurn(`draft ${chatId}`, () => tell(chatId, draft)).catch(failed);
  const draft: News = news.get(chatId) ?? { text, replyTo, known, soon: debounce(1200, send) };
  Object.assign(draft, { text, replyTo });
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
    if (draft.text !== draft.known) put(chatId, draft).catch(() => {});
  }
}
// The device goes over to another account, which takes the local copies with it.
bus.on('page:end', tellAtOnce);
addEventListener('pagehide', tellAtOnce);

bus.on('resync', () => {
  for (const { soon } of news.values()) soon();
});

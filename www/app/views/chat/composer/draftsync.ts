import { api } from '#core/api';
import { bus } from '#core/bus';
import { isNews, isSame, keepIn, keptChats, keptIn, NOTHING, newsChats } from '#core/chats/drafts';
import type { Events } from '#core/events';
import { all, number, record, text } from '#core/records';
import { state } from '#core/state';
import { tellMarked } from './tell';

export { tellMarked };

type Draft = Events['ws:draft'];

/** Puts a draft into the place of the one that this device has. A conversation that is open shows it. */
export function storeDraft(draft: Draft): void {
  keepIn(draft.chat_id, draft);
  bus.emit('draft:stored', draft.chat_id);
  bus.emit('chats', draft.chat_id);
}

/** The user writes on another device. What they write here at the same time stays: the service hasn't heard of it yet. */
export function takeDraft(draft: Draft): void {
  if (!isNews(draft.chat_id) && !isSame(draft, keptIn(draft.chat_id))) storeDraft(draft);
}

const load = (): Promise<Draft[]> =>
  api.get('/api/drafts', { as: all(record<Draft>({ chat_id: number, text, reply_to: number, quote: text }, ['chat_id'], { text: '' })) });

/** At a start: what was begun here and the service hasn't heard of counts for more than what it has. */
export async function syncDrafts(): Promise<void> {
  await catchUpDrafts();
  tellMarked();
}

/**
 * Without a connection much may have happened: takes over what was written, sent and deleted elsewhere, where this device has
 * no news of its own.
 */
export async function catchUpDrafts(): Promise<void> {
  const here = () => new Map([...keptChats(), ...newsChats()].map((id) => [id, isNews(id) ? null : keptIn(id)]));
  const before = here();
  const drafts = await load().catch(() => null);
  if (!drafts) return;
  const now = here();
  const there = new Map(drafts.map((draft) => [draft.chat_id, draft]));
  for (const chat_id of new Set([...there.keys(), ...before.keys()])) {
    const chat = state.chats.get(chat_id);
    const [was = NOTHING, is = NOTHING] = [before.get(chat_id), now.get(chat_id)];
    // Drafts of secret chats are on this device alone. What has changed since the question, the answer doesn't know.
    if (chat?.type === 'secret' || chat?.secret || !was || !is || !isSame(was, is)) continue;
    takeDraft(there.get(chat_id) ?? { ...NOTHING, chat_id });
  }
}

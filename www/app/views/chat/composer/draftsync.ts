import { api } from '#core/api';
import { bus } from '#core/bus';
import { isNews, isSame, keepIn, keptChats, keptIn, NOTHING, newsChats } from '#core/chats/drafts';
import type { Events } from '#core/events';
import { all, number, record, text } from '#core/records';
import { state } from '#core/state';
import { tellMarked } from './tell';

export { tellMarked };

type Draft = Events['ws:draft'];

/** Replaces the draft of this device, also in an open conversation. */
export function storeDraft(draft: Draft): void {
  keepIn(draft.chat_id, draft);
  bus.emit('draft:stored', draft.chat_id);
  bus.emit('chats', draft.chat_id);
}

/** Takes over a draft from another device, unless this device has a change that the service doesn't know yet. */
export function takeDraft(draft: Draft): void {
  if (!isNews(draft.chat_id) && !isSame(draft, keptIn(draft.chat_id))) storeDraft(draft);
}

const load = (): Promise<Draft[]> =>
  api.get('/api/drafts', { as: all(record<Draft>({ chat_id: number, text, reply_to: number, quote: text }, ['chat_id'], { text: '' })) });

/** Runs at the start. Drafts that this device hasn't sent to the service yet win over the service's. */
export async function syncDrafts(): Promise<void> {
  await catchUpDrafts();
  tellMarked();
}

/** Takes over what other devices have written, sent and deleted while this one was offline, except for drafts with unsent changes here. */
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
    // Drafts of secret chats exist on this device alone. A draft that has changed since the request is newer than the answer.
    if (chat?.type === 'secret' || chat?.secret || !was || !is || !isSame(was, is)) continue;
    takeDraft(there.get(chat_id) ?? { ...NOTHING, chat_id });
  }
}

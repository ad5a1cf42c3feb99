import { api } from '#core/api';
import { bus } from '#core/bus';
import type { Events } from '#core/events';
import { ls } from '#core/ls';
import { all, number, record, text } from '#core/records';
import { state } from '#core/state';
import { isNews, keptDraft, tellMarked } from './tell';

type Draft = Events['ws:draft'];

/** Puts a draft into the place of the one that this device has. A conversation that is open shows it. */
export function storeDraft({ chat_id, text }: Draft): void {
  ls.set(`draft_${chat_id}`, text || null);
  bus.emit('draft:stored', chat_id);
  bus.emit('chats', chat_id);
}

/** The user writes on another device. What they write here at the same time stays. */
export function takeDraft(draft: Draft): void {
  const writes = state.openChat === draft.chat_id && document.activeElement?.matches('textarea');
  if (!writes && draft.text !== keptDraft(draft.chat_id)) storeDraft(draft);
}

/** Fetches what was left unsent elsewhere. A draft of this device counts for more. */
export async function syncDrafts(): Promise<void> {
  const drafts = await api
    .get('/api/drafts', { as: all(record<Draft>({ chat_id: number, text }, ['chat_id'], { text: '' })) })
    .catch(() => []);
  for (const draft of drafts) {
    // It may have been sent or deleted here before the service could hear of that.
    if (draft.text && !keptDraft(draft.chat_id) && !isNews(draft.chat_id)) storeDraft(draft);
  }
  tellMarked();
}

/** After a lost connection: takes over what was written, sent and deleted elsewhere, where this device has no news of its own. */
export async function catchUpDrafts(): Promise<void> {
  const drafts = await api.get<Draft[]>('/api/drafts').catch(() => null);
  if (!drafts) return;
  const texts = new Map(drafts.map(({ chat_id, text }) => [chat_id, text]));
  const here = ls.keys('draft_').flatMap((key) => Number(/^draft_(\d+)$/.exec(key)?.[1]) || []);
  // Those of secret chats are on this device alone.
  const shared = here.filter((id) => state.chats.get(id)?.type !== 'secret' && !state.chats.get(id)?.secret);
  for (const chat_id of new Set([...texts.keys(), ...shared])) if (!isNews(chat_id)) takeDraft({ chat_id, text: texts.get(chat_id) ?? '' });
}

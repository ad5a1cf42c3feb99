import { api } from '#core/api';
import { bus } from '#core/bus';
import type { Events } from '#core/events';
import { ls } from '#core/ls';
import { all, number, record, text } from '#core/records';
import { state } from '#core/state';
import { isNews, tellDraft } from './tell';

type Draft = Events['ws:draft'];

const kept = (chatId: number): string => ls.text(`draft_${chatId}`);

/** Puts a draft into the place of the one that this device has. A conversation that is open shows it. */
export function storeDraft({ chat_id, text }: Draft): void {
  ls.set(`draft_${chat_id}`, text || null);
  bus.emit('draft:stored', chat_id);
  bus.emit('chats', chat_id);
}

/** The user writes on another device. What they write here at the same time stays. */
export function takeDraft(draft: Draft): void {
  const writes = state.openChat === draft.chat_id && document.activeElement?.matches('textarea');
  if (!writes && draft.text !== kept(draft.chat_id)) storeDraft(draft);
}

/** Fetches what was left unsent elsewhere. A draft of this device counts for more. */
export async function syncDrafts(): Promise<void> {
  const drafts = await api
    .get('/api/drafts', { as: all(record<Draft>({ chat_id: number, text }, ['chat_id'], { text: '' })) })
    .catch(() => []);
  for (const draft of drafts) {
    if (!draft.text || kept(draft.chat_id)) continue;
    // It was sent or deleted here, and the service hasn't heard of that.
    if (isNews(draft.chat_id)) tellDraft(draft.chat_id, '');
    else storeDraft(draft);
  }
}

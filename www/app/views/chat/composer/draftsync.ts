import { api } from '#core/api';
import { bus } from '#core/bus';
import type { Events } from '#core/events';
import { ls } from '#core/ls';
import { all, number, record, text } from '#core/records';
import { state } from '#core/state';
import { isNews, keptDraft, markOf, tellMarked } from './tell';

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

const load = (): Promise<Draft[]> =>
  api.get('/api/drafts', { as: all(record<Draft>({ chat_id: number, text }, ['chat_id'], { text: '' })) });

/** Fetches what was left unsent elsewhere. A draft of this device counts for more. */
export async function syncDrafts(): Promise<void> {
  for (const draft of await load().catch(() => [])) {
    // It may have been sent or deleted here before the service could hear of that.
    if (draft.text && !keptDraft(draft.chat_id) && !isNews(draft.chat_id)) storeDraft(draft);
  }
  tellMarked();
}

/** After a lost connection: takes over what was written, sent and deleted elsewhere, where this device has no news of its own. */
export async function catchUpDrafts(): Promise<void> {
  const here = () => new Map(ls.keys('draft_').map((key) => [key, ls.text(key)]));
  const before = here();
  const drafts = await load().catch(() => null);
  if (!drafts) return;
  const now = here();
  const texts = new Map(drafts.map(({ chat_id, text }) => [chat_id, text]));
  const kept = [...before.keys()].flatMap((key) => Number(/^draft_(\d+)$/.exec(key)?.[1]) || []);
  for (const chat_id of new Set([...texts.keys(), ...kept])) {
    const chat = state.chats.get(chat_id);
    const [draft, mark] = [`draft_${chat_id}`, markOf(chat_id)];
    // Drafts of secret chats are on this device alone. What has changed since the question, the answer doesn't know.
    if (chat?.type === 'secret' || chat?.secret || before.has(mark) || now.has(mark) || before.get(draft) !== now.get(draft)) continue;
    takeDraft({ chat_id, text: texts.get(chat_id) ?? '' });
  }
}

import { api } from '#core/api';
import { upsertChat } from '#core/chats';
import type { Chat } from '#core/types';
import { showError } from '#kit/actions';
import { stillWanted } from '#kit/pages';
import { openChat } from '#screens';
import { storeDraft } from './composer/draftsync';
import { keptDraft, tellDraft } from './composer/tell';
import type { PrivateReply } from './screens';

/** Of a longer message, only its beginning is quoted. */
const LINES = 4;

export async function privateReply({ user, text, from }: PrivateReply): Promise<void> {
  const wanted = stillWanted();
  try {
    const { id } = upsertChat(await api.post<Chat>('/api/chats/private', { user_id: user.id }));
    const quote = text.split('\n', LINES).map((line) => `> ${line}`);
    const quoted = `> ${from}:\n${quote.join('\n')}\n\n`;
    // What the user had begun to write there goes on below it.
    const begun = keptDraft(id);
    const draft = begun.startsWith(quoted) ? begun : quoted + begun;
    storeDraft({ chat_id: id, text: draft });
    tellDraft(id, draft);
    if (wanted()) await openChat(id);
  } catch (error) {
    showError(error);
  }
}

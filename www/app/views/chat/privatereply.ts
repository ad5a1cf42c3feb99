import type { Chat } from '#common/types';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { keptIn } from '#core/chats/drafts';
import { showError } from '#kit/actions';
import { stillWanted } from '#kit/pages';
import { openChat } from '#screens';
import { storeDraft } from './composer/draftsync';
import { tellDraft } from './composer/tell';
import type { PrivateReply } from './screens';

/** So many lines of the message are quoted at most. */
const LINES = 4;

export async function privateReply({ user, text, from }: PrivateReply): Promise<void> {
  const wanted = stillWanted();
  try {
    const { id } = upsertChat(await api.post<Chat>('/api/chats/private', { user_id: user.id }));
    const quote = text.split('\n', LINES).map((line) => `> ${line}`);
    const quoted = `> ${from}:\n${quote.join('\n')}\n\n`;
    // A draft that the user has there already goes on below the quote.
    const begun = keptIn(id);
    const draft = { ...begun, chat_id: id, text: begun.text.startsWith(quoted) ? begun.text : quoted + begun.text };
    storeDraft(draft);
    tellDraft(id, draft);
    if (wanted()) await openChat(id);
  } catch (error) {
    showError(error);
  }
}

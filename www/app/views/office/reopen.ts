import type { Chat } from '#common/types';
import type { ApiError } from '#core/api';
import { fetchChat } from '#core/chats/chats';
import { state } from '#core/state';
import { overlayStack } from '#kit/overlays';
import { stack } from '#kit/pages';
import { toast } from '#kit/toast';
import { openChat } from '#screens';
import { type KeptDocument, keptKeys, readKept, takeDocument } from './kept';
import { openOffice } from './page';
import type { OfficeSource, Place } from './types';

/** Finds stored documents with unsaved changes, except for those open in another tab. `release` lets other tabs open one. */
async function* left(): AsyncGenerator<KeptDocument & { key: string; release: () => void }> {
  for (const key of keptKeys()) {
    const end = new AbortController();
    if (!(await takeDocument(key, end.signal))) continue;
    const release = () => end.abort();
    const kept = await readKept(key);
    if (kept) yield { ...kept, key, release };
    else release();
  }
}

/** Opens the documents that were left unsaved in a conversation. */
export async function reopenDocuments({ chat, topic }: Place, onSend: OfficeSource['onSend']): Promise<void> {
  for await (const { name, place, file, changes, key, release } of left()) {
    if (place.chat !== chat || (place.topic || null) !== (topic || null)) {
      release();
      continue;
    }
    await openOffice({ name, blob: file, place, onSend, left: { key, ...changes, release } });
    toast('Документ не был сохранён. Вот он, со всеми изменениями', 5000);
  }
}

/** The chat, or null when the user can't enter it any more. */
const entrance = async (id: number): Promise<Chat | null> =>
  state.chats.get(id) ??
  fetchChat(id).catch((error: ApiError) => {
    if (error.status === 403 || error.status === 404) return null;
    throw error;
  });

/** Runs after the start and opens the conversation of the last unsaved document. A protected chat needs its code first. */
export async function goBackToDocument(): Promise<void> {
  const documents: KeptDocument[] = [];
  for await (const document of left()) {
    document.release();
    documents.push(document);
  }
  for (const { place } of documents.sort((one, other) => other.changes.at - one.changes.at)) {
    const chat = await entrance(place.chat);
    if (stack.length || overlayStack.length) return;
    if (chat?.locked || chat?.hidden) continue;
    // Without its chat, the document can still be saved to the device.
    if (!chat) return reopenDocuments(place, undefined);
    return openChat(place.chat, null, place.topic ? { topic: place.topic } : {});
  }
}

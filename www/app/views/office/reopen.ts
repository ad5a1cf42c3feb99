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

/** Runs after the start and opens the conversation of the last unsaved document. A protected chat needs its code first. */
export async function goBackToDocument(): Promise<void> {
  let last: KeptDocument | undefined;
  for await (const document of left()) {
    document.release();
    const chat = state.chats.get(document.place.chat);
    if (chat && !chat.locked && !chat.hidden && document.changes.at > (last?.changes.at ?? 0)) last = document;
  }
  if (!last || stack.length || overlayStack.length) return;
  const { chat, topic } = last.place;
  await openChat(chat, null, topic ? { topic } : {});
}

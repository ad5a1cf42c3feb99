import { state } from '#core/state';
import { overlayStack } from '#kit/overlays';
import { stack } from '#kit/pages';
import { toast } from '#kit/toast';
import { openChat } from '#screens';
import { type KeptDocument, keptKeys, readKept, takeDocument } from './kept';
import { openOffice } from './page';
import type { OfficeSource, Place } from './types';

/** Finds documents that earlier visits have left unsaved. What another tab has open isn't one. `release` gives one up again. */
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

/** Opens what was left unsaved in a conversation. */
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

/** After a start: goes back to where the user was when the page ended. A protected chat opens by its code only. */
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

import type { MessageType } from '#common/types';
import { holdFiles, sweepFiles } from '#core/messages/heldfiles';
import { flushOutbox, takeUp } from '#core/messages/outbox';
import { findText, forgetText, keepText, type WaitingText } from '#core/messages/waitingtexts';
import { modal } from '#kit/dialog';
import { type Parcel, sizeOf } from './parcel';

const SPOKEN: Partial<Record<MessageType, string>> = { voice: 'Голосовое сообщение', videonote: 'Видеосообщение' };

/** Whether a message is a recording, which can't simply be chosen again like other files. */
export const isSpoken = (type: MessageType): boolean => type in SPOKEN;

/** Asks whether to send a refused message again. Null when the dialog was closed without an answer. */
export function askAgain(type: MessageType, error: string): Promise<boolean | null> {
  const question = isSpoken(type) ? 'Запись ещё здесь. Отправить её снова?' : 'Файлы ещё здесь. Отправить их снова?';
  return modal<boolean>({
    title: `${SPOKEN[type] ?? 'Сообщение'} не отправлено`,
    text: `${error}\n${question}`,
    unasked: true,
    // The user's own recording is at stake, so "send" is the highlighted choice.
    buttons: [
      { label: 'Отмена', value: false },
      { label: 'Отправить', value: true, cls: 'primary' },
    ],
  });
}

/** The messages that an open dialog is about, by its text. */
const asked = new Map<string, WaitingText[]>();

/**
 * Asks the user what to do with a refused message. Messages refused for the same reason meanwhile are included in the
 * same dialog. If it is closed without an answer, the next start asks again.
 */
export async function letDecide(waiting: WaitingText, error: string): Promise<void> {
  const { type } = waiting.copy;
  const question = `${SPOKEN[type]} ${error}`;
  const others = asked.get(question);
  if (others) return void others.push(waiting);
  const all = [waiting];
  asked.set(question, all);
  const again = await askAgain(type, error);
  asked.delete(question);
  if (again === null) return;
  for (const one of all) {
    const held = findText(one);
    // Another tab may have asked the same, and got an answer.
    if (!held?.refused) continue;
    if (again) takeUp(held);
    else forgetText(held);
  }
  if (again) flushOutbox();
  else void sweepFiles();
}

/** Stores a refused message with its files until the user has decided. */
export function keepRefused(waiting: WaitingText, parcel: Parcel, error: string): Promise<void> {
  keepText({ ...waiting, refused: true });
  void holdFiles(waiting.key, parcel, sizeOf(parcel.files));
  return letDecide(waiting, error);
}

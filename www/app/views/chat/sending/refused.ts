import type { MessageType } from '#common/types';
import { holdFiles, sweepFiles } from '#core/messages/heldfiles';
import { flushOutbox, takeUp } from '#core/messages/outbox';
import { findText, forgetText, keepText, type WaitingText } from '#core/messages/waitingtexts';
import { modal } from '#kit/dialog';
import { type Parcel, sizeOf } from './parcel';

const SPOKEN: Partial<Record<MessageType, string>> = { voice: 'Голосовое сообщение', videonote: 'Видеосообщение' };

/** Whether a message was recorded: other files can be chosen again, but nobody says the same thing twice. */
export const isSpoken = (type: MessageType): boolean => type in SPOKEN;

/** Asks whether to send again what was refused. Null when the question was only closed. */
export function askAgain(type: MessageType, error: string): Promise<boolean | null> {
  const question = isSpoken(type) ? 'Запись ещё здесь. Отправить её снова?' : 'Файлы ещё здесь. Отправить их снова?';
  return modal<boolean>({
    title: `${SPOKEN[type] ?? 'Сообщение'} не отправлено`,
    text: `${error}\n${question}`,
    unasked: true,
    // It is the user's own: what keeps it is the bright choice.
    buttons: [
      { label: 'Отмена', value: false },
      { label: 'Отправить', value: true, cls: 'primary' },
    ],
  });
}

/** What an open question is about, by its words. */
const asked = new Map<string, WaitingText[]>();

/**
 * Lets the sender of a refused message decide, and at once about all that are refused for the same reason meanwhile. Whoever only
 * closes the question, or the page with it, is asked after the next start.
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
    // Another tab may have asked as well, and heard the answer.
    if (!held?.refused) continue;
    if (again) takeUp(held);
    else forgetText(held);
  }
  if (again) flushOutbox();
  else void sweepFiles();
}

/** Keeps a refused message with its files on the device until its sender has decided. */
export function keepRefused(waiting: WaitingText, parcel: Parcel, error: string): Promise<void> {
  keepText({ ...waiting, refused: true });
  void holdFiles(waiting.key, parcel, sizeOf(parcel.files));
  return letDecide(waiting, error);
}

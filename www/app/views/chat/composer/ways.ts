import { haptic } from '#kit/touch';
import { choicesOf, gather, offer } from '../feature';
import type { ChatView } from '../view';

const ORDER = 'effect inHour tonight tomorrow pickTime';

/** Opens the menu of the send button. False when it would be empty. */
export function offerWays(view: ChatView): boolean {
  const text = view.ta?.value.trim();
  // The service can't hold back an encrypted text until its time.
  if (!text || view.writing.editing || view.writing.files.length || view.isSecret) return false;
  const choices = choicesOf(gather('sendMenu'), ORDER, view, text);
  if (!choices.length) return false;
  haptic(15);
  void offer(choices, 'Отправка');
  return true;
}

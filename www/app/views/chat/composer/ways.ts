import { haptic } from '#kit/touch';
import { choicesOf, gather, offer } from '../feature';
import type { ChatView } from '../view';

const ORDER = 'effect inHour tonight tomorrow pickTime';

/** Offers other ways to send the text that stands in the field. False when there is none. */
export function offerWays(view: ChatView): boolean {
  const text = view.ta?.value.trim();
  // An encrypted text can't wait for its time on the service.
  if (!text || view.writing.editing || view.writing.files.length || view.isSecret) return false;
  const choices = choicesOf(gather('sendMenu'), ORDER, view, text);
  if (!choices.length) return false;
  haptic(15);
  void offer(choices, 'Отправка');
  return true;
}

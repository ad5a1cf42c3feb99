import { longPress } from '#kit/touch';
import { choicesOf, gather, offer } from '../feature';
import type { ChatView } from '../view';

const ORDER = 'effect inHour tonight tomorrow pickTime';

/** A long press on the send button offers other ways to send the text that stands in the field. */
export function offerWays(view: ChatView, button: HTMLElement): void {
  const ask = () => {
    const text = view.ta?.value.trim();
    if (!text || view.editing || view.att.length) return;
    void offer(choicesOf(gather('sendMenu'), ORDER, view, text), 'Отправка');
  };
  longPress(button, ask, { signal: view.signal });
}

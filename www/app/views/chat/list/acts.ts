import { tapText } from '#components/textacts';
import { cancelSend } from '#core/messages/outbox';
import { type Act, onActs, showError } from '#kit/actions';
import { haptic } from '#kit/touch';
import { type Feature, gather } from '../feature';
import { sendText } from '../sending/send';
import type { ChatView } from '../view';

/** A bot's command is sent; hidden words and code answer by themselves. */
function tapWords(view: ChatView, event: Event): void {
  const target = event.target as Element;
  const command = target.closest<HTMLElement>('[data-cmd]')?.dataset.cmd;
  if (!tapText(target)) {
    if (!command) return;
    void sendText(view, command);
  }
  // The tap has done something, so it can't be the first half of a double tap.
  event.stopImmediatePropagation();
}

/** Installs the one click listener of the message list. */
export function onListActs(view: ChatView): void {
  /** For messages that the service has; a tap on one that is still being sent does nothing. */
  const onSent =
    (run: NonNullable<Feature['messageActs']>[string]): Act =>
    async (element, event) => {
      const message = view.messageOf(element);
      if (!message || message.pending) return;
      try {
        await run(view, message, element, event as MouseEvent);
      } catch (error) {
        showError(error);
      }
    };
  const acts: Record<string, Act> = {
    text: (_, event) => tapWords(view, event),
    cancel: (element) => {
      haptic(10);
      cancelSend(view.messageOf(element)?.temp ?? 0);
    },
  };
  for (const more of gather('messageActs')) for (const [act, run] of Object.entries(more)) acts[act] = onSent(run);
  onActs(view.list, acts, { signal: view.signal });
}

import { tapText } from '#components/textacts';
import { cancelSend } from '#core/messages/outbox';
import { type Act, onActs, showError } from '#kit/actions';
import { haptic } from '#kit/touch';
import { type Feature, gather } from '../feature';
import { sendText } from '../sending/send';
import type { ChatView } from '../view';

/** Handles a tap on a text: a bot's command is sent, spoilers and code react in `tapText`. */
function tapWords(view: ChatView, event: Event): void {
  const target = event.target as Element;
  const command = target.closest<HTMLElement>('[data-cmd]')?.dataset.cmd;
  if (!tapText(target)) {
    if (!command) return;
    void sendText(view, command);
  }
  // Without this, a tap that has opened something would also count as the first half of a double tap.
  event.stopImmediatePropagation();
}

export function onListActs(view: ChatView): void {
  /** Pending messages have no id yet, so the only thing to do with them is to open their documents. */
  const onSent =
    (act: string, run: NonNullable<Feature['messageActs']>[string]): Act =>
    async (element, event) => {
      const message = view.messageOf(element);
      if (!message || (message.pending && act !== 'file')) return;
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
  for (const more of gather('messageActs')) for (const [act, run] of Object.entries(more)) acts[act] = onSent(act, run);
  onActs(view.list, acts, { signal: view.signal });
}

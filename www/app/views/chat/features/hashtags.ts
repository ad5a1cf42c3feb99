import { attachHashtags } from '#screens';
import type { Feature } from '../feature';
import type { ChatView } from '../view';

/** Offers tags after "#". Secret chats get none: the service would learn what is typed there. */
function begin(view: ChatView, field: HTMLTextAreaElement): void {
  const { isSecret, signal } = view;
  if (isSecret) return;
  const life = new AbortController();
  const wait = () => {
    if (!field.value.includes('#')) return;
    life.abort();
    void attachHashtags(field, field.closest<HTMLElement>('.c-box')!, signal);
  };
  field.addEventListener('input', wait, { signal: AbortSignal.any([signal, life.signal]) });
}

export const feature: Feature = { onField: begin };

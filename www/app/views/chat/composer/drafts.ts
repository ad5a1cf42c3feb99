import { bus } from '#core/bus';
import type { Events } from '#core/events';
import { ls } from '#core/ls';
import type { ChatView } from '../view';
import { setText } from './field';
import { dropNews, tellDraft } from './tell';

/** The chat list shows what lies under the chat's own key; a forum topic keeps its draft apart. */
const keyOf = ({ id, topicId }: ChatView): string => `draft_${id}${topicId === undefined ? '' : `_t${topicId}`}`;

/** The conversations on the stack. One chat may be there twice, with one draft. */
const open = new Set<ChatView>();

/** Shows a draft that changed elsewhere. The text of a running edit stays until the edit ends. */
function take(view: ChatView, text: string): void {
  view.writing.draft = text;
  if (!view.writing.editing) setText(view, text);
}

/** Takes up what was left unsent, and lets the chat list show what is left this time. */
export function openDraft(view: ChatView): void {
  const { signal } = view;
  const kept = (): string => ls.text(keyOf(view));
  view.writing.draft = kept();
  open.add(view);
  signal.addEventListener('abort', () => {
    open.delete(view);
    queueMicrotask(() => bus.emit('chats', view.id));
  });
  // What is written or sent in another tab must not be left in this one, to be sent again.
  const follow = () => {
    if (kept() === view.writing.draft) return;
    dropNews(view.id);
    take(view, kept());
  };
  addEventListener('storage', ({ key }) => key?.endsWith(keyOf(view)) && follow(), { signal });
  bus.on('draft:stored', (chatId) => chatId === view.id && view.topicId === undefined && follow(), { signal });
  const refused = ({ chatId, text }: Events['outbox:refused']) => {
    if (chatId === view.id && view.topicId === undefined && text) returnDraft(view, text);
  };
  bus.on('outbox:refused', refused, { signal });
}

/** Keeps the unsent text on this device at once, and on the service when the user pauses. */
export function keepDraft(view: ChatView, text: string): void {
  if (text === view.writing.draft) return;
  const before = view.writing.draft;
  view.writing.draft = text;
  if (text) ls.set(keyOf(view), text);
  else ls.del(keyOf(view));
  for (const other of open) if (other !== view && keyOf(other) === keyOf(view)) take(other, text);
  // The service knows one draft a chat, so those of topics stay here.
  if (view.topicId !== undefined || view.isSecret) return;
  tellDraft(view.id, text, before, () => view.writing.reply?.id ?? null);
}

/** Gives a text back that could not be sent, unless the user has gone on writing. Answers whether the field shows it. */
export function returnDraft(view: ChatView, text: string): boolean {
  const { aborted } = view.signal;
  if (aborted ? ls.get(keyOf(view)) : view.writing.draft.trim() || view.writing.files.length) return false;
  if (!aborted && !view.writing.editing) {
    setText(view, text);
    return true;
  }
  keepDraft(view, text);
  if (aborted) bus.emit('chats', view.id);
  return false;
}

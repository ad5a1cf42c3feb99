import type { Message } from '#common/types';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { isSame, keepIn, keptIn, NOTHING, placeOf, type Unsent } from '#core/chats/drafts';
import type { Events } from '#core/events';
import { shownOf } from '../secret/shown';
import type { ChatView } from '../view';
import { renderBar } from './bar';
import { setText } from './field';
import { dropNews, tellDraft } from './tell';
import type { Answering } from './writing';

/** The key of a conversation's draft: topics of a forum have their own. */
export const placeIn = ({ id, topicId }: ChatView): string => placeOf(id, topicId);

/** The open conversations with the draft that was last kept for each. A chat may be open twice, with the same draft. */
const open = new Map<ChatView, Unsent>();

const unsentIn = ({ writing }: ChatView): Unsent => {
  const { reply, quote } = writing.answered;
  return { text: writing.draft, reply_to: reply?.id, quote };
};

/** The message that a draft answers. If it isn't loaded, a stub with its id takes its place. */
function answerOf(view: ChatView, { reply_to: id, quote = null }: Unsent): Answering {
  if (!id) return { reply: null, quote: null };
  const known = view.writing.answered.reply;
  const unknown: Message = { id, chat_id: view.id, type: 'text', created_at: 0 };
  return { reply: known?.id === id ? known : (view.message(id) ?? unknown), quote };
}

/** Shows a draft that was changed elsewhere. During an edit the field keeps the text of the edit. */
function take(view: ChatView, unsent: Unsent): void {
  const { writing } = view;
  const isOther = unsent.reply_to !== writing.answered.reply?.id;
  open.set(view, unsent);
  writing.draft = unsent.text;
  writing.answered = answerOf(view, unsent);
  renderBar(view);
  if (!writing.editing) setText(view, unsent.text);
  if (isOther) void checkAnswer(view);
}

/** Fetches the answered message. It may have been edited or deleted while this device was offline. */
async function checkAnswer(view: ChatView): Promise<void> {
  const { signal, writing } = view;
  const id = writing.answered.reply?.id;
  if (!id) return;
  const path = `/api/chats/${view.id}/messages?around=${id}&limit=1`;
  const found = await api.get(path, { as: answers.messages, signal }).catch(() => null);
  if (!found || signal.aborted) return;
  const message = found.find((one) => one.id === id && !one.deleted);
  if (message) writing.follow(shownOf(view, message));
  else writing.dropReply(id);
  renderBar(view);
  keepDraft(view);
}

/** Restores the draft, and updates the chat's row in the list when the conversation closes. */
export function openDraft(view: ChatView): void {
  const { signal, writing } = view;
  const kept = () => keptIn(placeIn(view));
  const unsent = kept();
  writing.draft = unsent.text;
  if (!writing.reply) writing.answered = answerOf(view, unsent);
  open.set(view, unsent);
  signal.addEventListener('abort', () => {
    open.delete(view);
    queueMicrotask(() => bus.emit('chats', view.id));
  });
  // Another tab has changed or sent the draft: the old text must not stay here, or it would be sent a second time.
  const follow = () => {
    if (isSame(kept(), unsentIn(view))) return;
    dropNews(view.id);
    take(view, kept());
  };
  addEventListener('storage', ({ key }) => key?.includes('draft_') && follow(), { signal });
  bus.on('draft:stored', (chatId) => chatId === view.id && view.topicId === undefined && follow(), { signal });
  const refused = ({ chatId, topic, text, ...answered }: Events['outbox:refused']) => {
    if (chatId === view.id && view.topicId === topic && text) returnDraft(view, text, answerOf(view, { text, ...answered }));
  };
  bus.on('outbox:refused', refused, { signal });
  bus.on('resync', () => void checkAnswer(view), { signal });
  void checkAnswer(view);
}

/** Keeps the draft on this device at once, and on the service when the user pauses. */
export function keepDraft(view: ChatView, text = view.writing.draft): void {
  const before = open.get(view);
  // `openDraft` hasn't read the kept draft yet: saving the empty field would overwrite it.
  if (!before && !view.signal.aborted) return;
  view.writing.draft = text;
  const now = unsentIn(view);
  if (before && isSame(now, before)) return;
  if (before) open.set(view, now);
  const place = placeIn(view);
  keepIn(place, now);
  for (const other of open.keys()) if (other !== view && placeIn(other) === place) take(other, now);
  // The service stores one draft for each chat, so drafts of topics stay on this device.
  if (view.topicId !== undefined || view.isSecret) return;
  tellDraft(view.id, now, before ?? NOTHING);
}

/**
 * Puts a text that could not be sent back into the draft, with the message that it answers. Several such texts stand
 * in the order in which they come back, above what the user has written since.
 */
export function returnDraft(view: ChatView, text: string, answer?: Answering): void {
  const { signal, writing } = view;
  const begun = signal.aborted ? keptIn(placeIn(view)).text : writing.draft;
  const before = `${begun}\n`.startsWith(`${writing.returned}\n`) ? writing.returned : '';
  const since = begun.slice(before.length).trimStart();
  writing.returned = [before, text].filter(Boolean).join('\n');
  const all = [writing.returned, since].filter(Boolean).join('\n');
  if (answer && !begun.trim() && !writing.answered.reply) writing.answered = answer;
  if (!signal.aborted && !writing.editing) {
    renderBar(view);
    return setText(view, all);
  }
  keepDraft(view, all);
  if (signal.aborted) bus.emit('chats', view.id);
}

/** Takes a text out of the draft that `returnDraft` has put there, unless the user has changed it. */
export function dropReturned(view: ChatView, text: string): void {
  const { writing } = view;
  const { draft, returned } = writing;
  const lines = `\n${returned}\n`;
  const at = lines.indexOf(`\n${text}\n`);
  if (at < 0 || !`${draft}\n`.startsWith(`${returned}\n`)) return;
  writing.returned = `${lines.slice(0, at)}${lines.slice(at + text.length + 1)}`.slice(1, -1);
  const all = [writing.returned, draft.slice(returned.length).trimStart()].filter(Boolean).join('\n');
  if (writing.editing) keepDraft(view, all);
  else setText(view, all);
}

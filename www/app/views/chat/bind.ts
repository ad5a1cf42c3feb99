import { isKind } from '#common/messages/content';
import type { Chat, Message } from '#common/types';
import { ApiError, api } from '#core/api';
import { after, ignore } from '#core/async';
import { bus } from '#core/bus';
import { fetchChat, isLeaving, loadMembers, upsertChat } from '#core/chats/chats';
import { isRead } from '#core/chats/readmarks';
import type { Events } from '#core/events';
import { checkChat } from '#core/records';
import { isMe, state } from '#core/state';
import { toast } from '#kit/toast';
import { openChat } from '#screens';
import { setRead } from './bubbles/meta';
import { renderComposer } from './composer/composer';
import { followMessage, forgetMessage } from './composer/replybar';
import { memberTag, renderCall, renderHead, renderPinned, renderStatus } from './head/head';
import { applyTheme } from './head/theme';
import { fetchTopic } from './head/topic';
import { onListActs } from './list/acts';
import { appendMsg, confirmRow, nameDays, redraw, removeRow, renderAll, showProgress, updateRow } from './list/draw';
import { attachGestures } from './list/gestures';
import { loadAnew, moved, refreshList, renderToEnd, toEnd } from './list/load';
import { announceChange, announceReactions, announcer } from './list/spoken';
import { toggleSel } from './menu/select';
import type { ChatView } from './view';

/** Lets the conversation follow what happens in its chat, as long as its page is open. */
export function bind(view: ChatView): void {
  const { id, signal } = view;
  const on = <E extends keyof Events>(event: E, run: (payload: Events[E]) => void) => bus.on(event, run, { signal });

  const announce = announcer(view);
  on('msg:new', (message) => {
    if (message.chat_id !== id) return;
    announce(message);
    const partial = state.partial.has(id);
    if (!partial || message.id === null) appendMsg(view, message);
    if (partial) {
      // The list ends before the newest message: the user's own message leads there, others only count up on the "to the end" button.
      if (isMe(message.sender)) return void toEnd(view).catch(ignore);
      view.place.miss();
      return renderToEnd(view);
    }
    if (message.id !== null) view.reading.mark();
    followBot(view, message);
  });
  on('msg:replace', ({ temp, msg }) => msg.chat_id === id && confirmRow(view, temp, msg));
  on('msg:remove', ({ chat_id, temp }) => {
    const row = chat_id === id && view.pendingRow(temp);
    if (row) removeRow(view, row);
    followBot(view);
  });
  on('msgs:reload', (chatId) => chatId === id && void loadAnew(view));
  on('msg:edit', (message) => {
    if (message.chat_id !== id) return;
    announceChange(view, message, () => updateRow(view, message));
    followMessage(view, message);
  });
  on('msg:reactions', (change) => {
    if (change.chat_id !== id) return;
    announceReactions(view, view.drawn.get(change.id), change.reactions);
    redraw(view, change.id);
  });
  on('ws:comments', (change) => change.chat_id === id && redraw(view, change.id));
  on('msg:delete', (gone) => {
    if (gone.chat_id !== id) return;
    if (view.selection.has(gone.id)) toggleSel(view, gone.id);
    forgetMessage(view, gone.id);
    const row = view.row(gone.id);
    if (!row) return;
    row.classList.add('gone');
    after(300, () => row.isConnected && removeRow(view, row), signal);
  });
  on('live:tick', () => {
    for (const message of state.msgs.get(id) ?? [])
      if (isKind(message, 'location') && message.media?.live && (message.media.until ?? 0) > Date.now() - 60_000) updateRow(view, message);
  });
  on('upload:progress', (job) => showProgress(view, job));

  on('minute', () => {
    renderStatus(view);
    nameDays(view);
    if (view.chat.cant_write?.until) renderComposer(view);
  });
  openLater(view);
  // The user may have just confirmed a mail address or phone number that the chat requires for writing.
  on('ws:me:refresh', () => view.chat.cant_write && void fetchChat(id).catch(ignore));
  on('gcall:changed', () => renderCall(view));
  on('typing', (chatId) => chatId === id && renderStatus(view));
  on('presence', (userId) => (view.chat.peer?.id === userId || view.chat.type === 'group') && renderStatus(view));
  on('chat:read', ({ chat_id }) => {
    if (chat_id !== id) return;
    view.chat = state.chats.get(id) ?? view.chat;
    showRead(view);
  });
  on(`chat:${id}`, (chat) => followChat(view, chat));
  on('chats', (changed) => {
    // The whole chat list came anew and lacks this chat: the user may have left it on another device.
    if (changed === undefined && view.chat.member && !state.chats.has(id)) void askAgain(view);
  });
  on('chat_removed', (chatId) => {
    if (chatId !== id) return;
    if (!isLeaving(id)) toast('Чат недоступен');
    view.entry.close();
  });
  on('resync', () => {
    void refreshList(view);
    if (view.chat.type === 'group') void loadMembers(id);
    if (view.topicId !== undefined) void fetchTopic(view);
  });
  on('settings', () => applyTheme(view));

  on('ws:topic:deleted', ({ chat_id, topic_id }) => {
    if (chat_id !== id || topic_id !== view.topicId) return;
    toast('Тема удалена');
    view.entry.close();
  });
  on('ws:topics:changed', ({ chat_id }) => chat_id === id && view.topicId !== undefined && void fetchTopic(view));

  document.addEventListener('visibilitychange', () => (document.hidden ? view.reading.leave() : view.reading.mark()), { signal });
  window.addEventListener('quorvex:pause', () => view.reading.leave(), { signal });
  window.addEventListener('quorvex:resume', () => view.reading.mark(), { signal });
  view.list.addEventListener('animationend', ({ target }) => (target as Element).classList.remove('flash'), { signal });
  // Messages below that were never scrolled into view are unread, and only the service has counted them.
  signal.addEventListener('abort', () => view.place.newBelow && void fetchChat(id).catch(ignore));
  view.place.watch(() => moved(view));
  onListActs(view);
  attachGestures(view);
}

/** A bot's messages bring and take its keyboard. The user's first message to a bot replaces the Start button with the field. */
function followBot(view: ChatView, message?: Message): void {
  const markup = message?.sender?.is_bot && message.reply_markup;
  if ((markup && (markup.keyboard || markup.remove_keyboard)) || (view.chat.peer?.is_bot && !message?.sender?.is_bot)) renderComposer(view);
}

/** Asks whether the user is still a member: they may have left on another device while this one was offline. */
async function askAgain(view: ChatView): Promise<void> {
  const { id, signal } = view;
  try {
    const chat = await api.get(`/api/chats/${id}`, { as: checkChat, signal });
    if (signal.aborted) return;
    // The service sends no frames about a chat to non-members, so this answer updates every open page of the chat.
    if (chat.member) followChat(view, chat);
    else upsertChat(chat);
  } catch (error) {
    if (!signal.aborted && error instanceof ApiError && [403, 404].includes(error.status)) bus.emit('ws:chat_removed', { chat_id: id });
  }
}

/** Marks the user's messages that others have read. Everything before the newest read message is marked already. */
function showRead(view: ChatView): void {
  if (view.chat.saved) return;
  for (let row = view.list.lastElementChild as HTMLElement | null; row; row = row.previousElementSibling as HTMLElement | null) {
    const message = row.matches('.msg.out') && view.message(Number(row.dataset.id));
    if (!message || !isRead(view.chat, message)) continue;
    if (row.querySelector('.meta > .tick')) return;
    setRead(row);
  }
}

/** Everything that decides what stands at the foot of the conversation, as a text to compare. */
const standing = ({ role, member, muted, i_blocked, write_restricted, silenced_until, cant_write, my_perms }: Chat): string =>
  JSON.stringify([role, member, my_perms, !!muted, !!i_blocked, !!write_restricted, silenced_until ?? 0, cant_write ?? 0]);

/** Draws the text field when a newcomer's waiting time is over. The service's clock may be half a second behind. */
function openLater(view: ChatView): void {
  const left = (view.chat.cant_write?.until ?? 0) - Date.now();
  if (left > 0) after(left + 500, () => renderComposer(view), view.signal);
}

function followChat(view: ChatView, chat: Chat): void {
  const old = view.chat;
  view.chat = { ...old, ...chat };
  if ((old.theme ?? '') !== (chat.theme ?? '') || (old.wallpaper ?? '') !== (view.chat.wallpaper ?? '')) applyTheme(view);
  renderHead(view);
  renderPinned(view);
  showRead(view);
  showNames(view, old);
  const { members, members_count: count = 0 } = old;
  // Members are loaded again only if all of them were known: for a large group the first ones are enough.
  if (members && members.length >= count && count !== view.chat.members_count) void loadMembers(view.id);
  if (standing(old) !== standing(view.chat)) {
    renderComposer(view);
    openLater(view);
    if (chat.sub_price && !chat.member !== !old.member) chat.member ? void loadAnew(view) : renderAll(view);
  }
  followKind(view);
}

/**
 * Opens the conversation anew when the group has got topics or lost them. This waits until the page is on top, since
 * that switch is in the settings, which lie above it. Non-members see a plain conversation either way.
 */
export function followKind(view: ChatView): void {
  const { chat, id, topicId } = view;
  if (!view.onTop || !chat.member || !!chat.forum === (topicId !== undefined)) return;
  view.entry.close();
  void openChat(id);
}

/** Redraws rows whose sender has a new nickname, role or title. */
function showNames(view: ChatView, old: Chat): void {
  const { chat } = view;
  if (chat.type !== 'group' || (chat.members === old.members && chat.roles === old.roles && chat.nicks === old.nicks)) return;
  const named = (record: Chat, userId: number): string => `${record.nicks?.[userId] ?? ''}\n${memberTag({ chat: record }, userId) ?? ''}`;
  const changed = new Map<number, boolean>();
  for (const message of view.drawn.all) {
    const userId = message.sender?.id;
    if (!userId) continue;
    if (!changed.has(userId)) changed.set(userId, named(old, userId) !== named(chat, userId));
    if (changed.get(userId)) updateRow(view, message);
  }
}

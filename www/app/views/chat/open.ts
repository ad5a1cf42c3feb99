import type { Chat, Topic } from '#common/types';
import { api } from '#core/api';
import { after, ignore } from '#core/async';
import { bus } from '#core/bus';
import { fetchChat, loadMembers, showChat, upsertChat } from '#core/chats/chats';
import { openTopics } from '#core/chats/opentopics';
import { forbidScreenshots } from '#core/device/screenshots';
import { dropMessages, trimMessages } from '#core/messages/loaded';
import { checkUser } from '#core/records';
import { state } from '#core/state';
import { showError } from '#kit/actions';
import { stillWanted } from '#kit/pages';
import { ensureUnlocked, type OpenChat, openForum, openServer } from '#screens';
import './features';
import { deskInput, onChosen, takeTyped } from './ahead';
import { bind, followKind } from './bind';
import { renderComposer } from './composer/composer';
import { focusComposer, setText } from './composer/field';
import { gather } from './feature';
import { applyTheme } from './head/theme';
import { fetchTopic, topicOf } from './head/topic';
import { beginList, jumpOrLoad, loadList, resumeList } from './list/load';
import { UnreadMark } from './list/unread';
import { buildPage } from './page';
import { isPanelOpen } from './panel/toggle';
import { ChatView, openPages } from './view';

/** What of a closed conversation stays loaded, so that it opens at once the next time. */
const KEPT = 80;

/** Opens the conversation of a chat. `preview` is shown when the chat is not known yet. */
export async function openChat(id: number, preview?: Chat | null, { topic: asked, jumpTo }: OpenChat = {}): Promise<void> {
  const wanted = stillWanted();
  const from = document.activeElement;
  const topic = asked === undefined ? null : topicOf(asked);
  const open = openPages.get(id);
  // A forum or server itself isn't what is open of it.
  if (open?.onTop && topic?.id === open.topicId) {
    goOnTyping(open);
    if (jumpTo) await jumpOrLoad(open, jumpTo);
    return;
  }
  if (!id) return;
  const chat = state.chats.get(id) ?? preview ?? (await fetchChat(id).catch(showError));
  const view = chat && (await begin(chat, topic, jumpTo, wanted));
  if (view && wanted()) show(view, from);
}

onChosen((id, topic) => {
  const open = [...openPages.values()].find(({ onTop }) => onTop);
  const isOther = open && (open.id !== id || open.topicId !== (topic === undefined ? topic : topicOf(topic).id));
  return isOther ? open.giveWay() : undefined;
});

/** Begins to load a conversation. Some chats open as something else, or not at all. */
async function begin(chat: Chat, topic: Topic | null, jumpTo: number | undefined, wanted: () => boolean): Promise<ChatView | undefined> {
  if ((chat.locked || chat.hidden) && !(await ensureUnlocked(chat))) return undefined;
  if (!wanted()) return undefined;
  if (!topic && chat.member && (chat.server || chat.forum)) {
    await (chat.server ? openServer : openForum)(chat, { jumpTo });
    return undefined;
  }
  const view = new ChatView(chat);
  view.jumpToId = jumpTo ?? null;
  if (chat.forum && topic) {
    openPages.get(chat.id)?.entry.close(true);
    view.topic = topic;
    view.topicId = topic.id;
    view.unread = new UnreadMark(topic);
  }
  // A topic has its own messages, and only once it is the open one.
  else await beginList(view);
  return view;
}

/** `from` had the focus when the conversation was chosen. */
function show(view: ChatView, from: Element | null): void {
  const { id, topicId } = view;
  // The chat may have changed while its messages were on their way.
  view.chat = state.chats.get(id) ?? view.chat;
  if (topicId !== undefined) {
    openTopics.set(id, topicId);
    dropMessages(id);
  }
  buildPage(view, {
    onClose: () => close(view),
    onTop: (top) => turn(view, top),
    mayLeave: () => view.writing.recording?.mayLeave() ?? null,
  });
  openPages.set(id, view);
  showChat(id);
  if (view.isSecret) forbidScreenshots(view.signal);
  applyTheme(view);
  bind(view);
  goOnTyping(view);
  void loadList(view);
  complete(view);
  for (const start of gather('onOpen')) start(view);
  if (!deskInput()) return;
  takeFocus(view, from);
  // The page that slides in, and the click that opened it, may take the focus again.
  for (const ms of [120, 420]) after(ms, () => isPanelOpen(view) || takeFocus(view), view.signal);
}

/** Puts what was typed since the conversation was chosen into its field. */
function goOnTyping(view: ChatView): void {
  const typed = takeTyped(view.id);
  if (typed && view.ta) setText(view, view.ta.value + typed);
}

/** Whoever has pressed something in the conversation meanwhile goes on there. */
function takeFocus(view: ChatView, from?: Element | null): void {
  const focused = document.activeElement;
  if (focused === view.el || !view.el.contains(focused)) focusComposer(view, from);
}

/** Tells the service what was seen, and fetches what the chat's record lacks. Each answer arrives as a change of the chat. */
function complete(view: ChatView): void {
  const { id, chat, topic } = view;
  if (chat.mentions) api.post('/api/mentions/seen', { chat_id: id }).then(() => upsertChat({ id, mentions: 0 }), ignore);
  if (topic && (!topic.title || topic.title === 'Тема')) void fetchTopic(view);
  if (chat.type === 'group') void loadMembers(id);
  if (chat.cant_write) void fetchChat(id).catch(ignore);
  const { peer } = chat;
  if (chat.type === 'private' && peer?.is_bot && !peer.bot_commands)
    api.get(`/api/users/${peer.id}`, { as: checkUser }).then((user) => {
      const now = state.chats.get(id) ?? view.chat;
      upsertChat({ ...now, peer: { ...now.peer, ...user } });
      renderComposer(view);
    }, ignore);
}

/** Another page came over the conversation, or the last one over it closed. */
function turn(view: ChatView, top: boolean): void {
  const { id } = view;
  if (!top) {
    view.reading.leave();
    return showChat(null);
  }
  openPages.set(id, view);
  showChat(id);
  void resumeList(view);
  followKind(view);
}

function close(view: ChatView): void {
  const { id, topicId } = view;
  view.reading.leave();
  if (topicId !== undefined && openTopics.get(id) === topicId) {
    openTopics.delete(id);
    dropMessages(id);
    bus.emit('forum:refresh', id);
  }
  if (openPages.get(id) !== view) return;
  openPages.delete(id);
  if (state.openChat === id) showChat(null);
  // Whoever comes back wants the newest messages, not the part of the history that was read last.
  if (state.partial.has(id)) dropMessages(id);
  else trimMessages(id, KEPT);
}

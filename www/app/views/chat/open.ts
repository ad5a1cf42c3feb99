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

/** So many messages of a closed conversation stay loaded, and it opens at once the next time. */
const KEPT = 80;

/** `preview` is shown when the chat is not known yet. */
export async function openChat(id: number, preview?: Chat | null, { topic: asked, jumpTo }: OpenChat = {}): Promise<void> {
  const wanted = stillWanted();
  const from = document.activeElement;
  const topic = asked === undefined ? null : topicOf(asked);
  const open = openPages.get(id);
  // With a topic open, a tap on the forum itself still has to open its list of topics.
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

/** Starts to load a conversation. Forums and servers open their own pages instead, and a locked chat may not open at all. */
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
  // Topics share the chat's message list, so a topic's messages load only after its page has taken the list over.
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
  // The opening animation and the end of the click may take the focus away again.
  for (const ms of [120, 420]) after(ms, () => isPanelOpen(view) || takeFocus(view), view.signal);
}

/** Puts into the field what was typed while the conversation was loading. */
function goOnTyping(view: ChatView): void {
  const typed = takeTyped(view.id);
  if (typed && view.ta) setText(view, view.ta.value + typed);
}

/** Focuses the text field, unless the user has already focused something else in the conversation. */
function takeFocus(view: ChatView, from?: Element | null): void {
  const focused = document.activeElement;
  if (focused === view.el || !view.el.contains(focused)) focusComposer(view, from);
}

/** Clears the unread mentions, and fetches what the chat's record lacks. The answers arrive as changes of the chat. */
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

/** Runs when another page covers the conversation, and when the last one over it closes. */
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
  // Next time the user wants the newest messages, not the part of the history that was read last.
  if (state.partial.has(id)) dropMessages(id);
  else trimMessages(id, KEPT);
}

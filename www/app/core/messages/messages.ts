import { filesOf, isNews } from '#common/messages/content';
import type { Message } from '#common/types';
import { ignore } from '../async';
import { bus } from '../bus';
import { bringChat, changeChat, chatChanged, upsertChat } from '../chats/chats';
import { openTopics } from '../chats/opentopics';
import { recount } from '../chats/readmarks';
import { endTyping } from '../chats/typing';
import { countUnread } from '../chats/unread';
import { cdelMessages } from '../device/cache';
import type { Events } from '../events';
import { socket } from '../net/socket';
import { inBackground } from '../platform';
import { checkMessage } from '../records';
import { isMe, isSent, type Sent, state } from '../state';
import { forgetCached, saveMessages } from './cache';
import { dropMessages, eachFlight, editMessage, findMessage, indexOf, insertMessage, isLoaded, putMessage, reaches } from './loaded';
import { adopt, answerPending, isDeleted, noteDeleted } from './pending';
import { followQuotes } from './quotes';

/** Puts the service's record in the place of the pending copy. */
export function resolvePending(temp: number, message: Message): void {
  checkMessage(message);
  answerPending(temp, message);
  onMessage(message, true);
}

/** Takes in a message from the realtime channel, or from the answer to the user's own send. */
export function onMessage(message: Message, ownSend = false): void {
  if (!isSent(message) || (ownSend && isDeleted(message))) return;
  const { id, chat_id: chatId } = message;
  const chat = state.chats.get(chatId);
  const mine = isMe(message.sender);
  const otherTopic = !!chat?.forum && openTopics.get(chatId) !== (message.topic_id ?? 0);
  const isNew = otherTopic || mergeMessage(message, ownSend);
  if (!ownSend) adopt(message);

  if (!chat) {
    const notify = () => {
      if (!mine) bus.emit('msg:notify', { msg: message, otherTopic: false });
    };
    bringChat(chatId).then(notify, ignore);
  }

  // In a list that ends before the newest message, new ones aren't visible.
  const onScreen = chatId === state.openChat && !otherTopic && !state.partial.has(chatId) && !inBackground();
  const unseen = isNew && !mine && isNews(message) && !onScreen;
  changeChat(chatId, (record) => {
    if (id >= (record.last_message?.id ?? 0)) record.last_message = message;
    if (unseen) countUnread(record, id);
  });
  if (!chat) {
    if (isNew && !ownSend) bus.emit('msg:new', message);
    return;
  }
  if (message.sender) endTyping(chatId, message.sender.id);
  chatChanged(chatId);

  if (otherTopic) bus.emit('topic:msg', message);
  else if (isNew) bus.emit('msg:new', message);
  if (isNew && !mine) bus.emit('msg:notify', { msg: message, otherTopic });
}

/** Adds a message to the chat's list and to the pages on their way. Returns whether it was new. */
function mergeMessage(message: Sent, ownSend: boolean): boolean {
  const { id, chat_id: chatId } = message;
  eachFlight(chatId, (flight) => {
    flight.came.set(id, message);
    if (!ownSend) flight.heard = Math.max(flight.heard, id);
  });
  const list = state.msgs.get(chatId);
  if (!list) return true;
  // Frames may come after a page that already has their messages. Those older than the page come by paging: added here, they would leave
  // a hole after a lost connection.
  const isNew = indexOf(list, id) < 0 && !(state.hasMore.get(chatId) && id < (list[0]?.id ?? 0));
  if (isNew && !state.partial.has(chatId)) insertMessage(chatId, list, message);
  const reach = reaches.get(chatId);
  // The answer to the user's own send doesn't prove that all messages of others before it have arrived. A frame does.
  if (reach && !ownSend && reach.session === socket.session) reach.to = Math.max(reach.to, id);
  saveMessages(chatId);
  return isNew;
}

bus.on('ws:message', (message) => onMessage(message));

/** Changes the copies of a pinned message in the chat's record. */
function changePinned(chatId: number, id: number | null, message: Message | null): void {
  const { pinned_message, topic_pins } = state.chats.get(chatId) ?? {};
  if (pinned_message?.id === id) upsertChat({ id: chatId, pinned_message: message });
  if (topic_pins?.some((pin) => pin.id === id))
    upsertChat({ id: chatId, topic_pins: topic_pins.flatMap((pin) => (pin.id === id ? (message ?? []) : pin)) });
}

/** Changes the copy of the last message in the chat's record, and in records on their way. */
function changeLast(chatId: number, id: number | null, edit: (last: Message) => Message): void {
  const shown = state.chats.get(chatId)?.last_message?.id === id;
  changeChat(chatId, (chat) => {
    if (chat.last_message?.id === id) chat.last_message = edit(chat.last_message);
  });
  if (shown) chatChanged(chatId);
}

bus.on('ws:message_edit', (message) => {
  const { id, chat_id: chatId } = message;
  const old = findMessage(chatId, id as number);
  // The frame is the same for everybody, so it lacks the media that this user has unlocked.
  if (old?.unlocked && filesOf(message).locked) Object.assign(message, { media: old.media, unlocked: true });
  putMessage(message);
  changePinned(chatId, id, message);
  changeLast(chatId, id, () => message);
  saveMessages(chatId);
  bus.emit('msg:edit', message);
  followQuotes(chatId, id as number, message);
});

export function onDelete({ chat_id: chatId, id }: Events['ws:message_delete']): void {
  noteDeleted({ chat_id: chatId, id });
  eachFlight(chatId, (flight) => {
    flight.gone.add(id);
    flight.came.delete(id);
  });
  const list = state.msgs.get(chatId);
  const at = list ? indexOf(list, id) : -1;
  if (at >= 0) list?.splice(at, 1);
  // A list that ends before the newest message mustn't replace the copy on the device. The copy loses only the deleted one.
  if (isLoaded(chatId) && !state.partial.has(chatId)) saveMessages(chatId);
  else void forgetCached(chatId, id);

  const chat = state.chats.get(chatId);
  const before = state.partial.has(chatId) || chat?.forum ? undefined : list?.findLast(isSent);
  changeLast(chatId, id, ({ type, created_at, sender }) => before ?? { id, chat_id: chatId, type, created_at, sender, deleted: true });
  if (id > (chat?.last_read_id ?? 0)) recount(chatId);
  changePinned(chatId, id, null);
  bus.emit('msg:delete', { chat_id: chatId, id });
  followQuotes(chatId, id, null);
}

bus.on('ws:message_delete', onDelete);

bus.on('ws:reactions', ({ chat_id, id, reactions }) => {
  editMessage(chat_id, id, (message) => ({ ...message, reactions }));
  saveMessages(chat_id);
  bus.emit('msg:reactions', { chat_id, id, reactions });
});

bus.on('ws:comments', ({ chat_id, id, count }) => editMessage(chat_id, id, (message) => ({ ...message, comments: count })));

bus.on('ws:chat_reload', ({ chat_id }) => {
  void cdelMessages(chat_id);
  dropMessages(chat_id);
  bus.emit('msgs:reload', chat_id);
});

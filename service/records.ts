/*
 * Turns stored rows into the records that clients receive, taking account of what the viewer may
 * see where blocking, cleared history or membership matter. The widest path starts in chatFor: the
 * last message and the counts come through newsOf and messageOf, the other person of a private
 * chat through userFor, and both end in faceOf for the basic fields of a user. Rows are read at
 * the moment of the call and nothing is kept or written back here.
 */
import type { Chat, ChatMember, Me, Message, ReplyRef, User } from '../www/app/core/types';
import type { ChatRow, MemberRow, MessageRow, UserRow } from './data';
import type { Service } from './service';

/** The records as they travel, made from the rows for the person who gets them. */

/** What a message or a list entry shows of a person. */
export function faceOf(user: UserRow): User {
  const { id, name, username, avatar, color, is_bot, verified, emoji_status } = user;
  return { id, name, username, avatar, color, is_bot, verified, emoji_status };
}

export function userFor({ data, realtime }: Service, user: UserRow, viewer: number): User {
  const { bio, bot_commands, bot_description, last_seen } = user;
  // True if this user has blocked the viewer, not the other way round. The viewer then sees them
  // offline with no last visit, just as with a bot.
  const unseen = data.blocked(user.id, viewer);
  const presence = unseen || user.is_bot ? { online: false, last_seen: null } : { online: realtime.online(user.id), last_seen };
  return { ...faceOf(user), ...presence, bio, ...(user.is_bot && { bot_commands: bot_commands ?? [], bot_description }) };
}

/**
 * The user is their own viewer here. The private fields are added only in this record, and twofa
 * leaves as a plain yes or no.
 */
export function meOf(service: Service, user: UserRow): Me {
  const { email, gender, birth_date, twofa, folders } = user;
  return { ...userFor(service, user, user.id), email, email_verified: !!email, gender, birth_date, twofa: !!twofa, folders: folders ?? [] };
}

/**
 * Clearing a history hides everything up to and including the stored id: with cleared at 5,
 * message 5 is gone and 6 is shown. Without a membership there is nothing to compare with, so the
 * message counts as visible.
 */
export const isVisible = (message: MessageRow, member: MemberRow | undefined): boolean =>
  message.id > (member?.cleared ?? 0) && !(member && message.hidden_for?.includes(member.user_id));

/** The file of view-once media has no address that anybody could keep. */
const mediaOf = ({ media }: MessageRow): MessageRow['media'] => (media?.once ? { ...media, url: undefined } : media);

/**
 * Shows the answered message as it is now, so later edits appear in the reply. Once it is gone,
 * what the reply itself has stored is sent, marked as deleted.
 */
function replyOf({ data }: Service, reply: NonNullable<MessageRow['reply']>): ReplyRef {
  const { id, quote } = reply;
  const answered = data.messages.get(id);
  if (!answered) return { ...reply, deleted: true };
  const sender = data.users.get(answered.sender_id);
  return { id, quote, sender_name: sender?.name ?? reply.sender_name, type: answered.type, text: answered.text, media: mediaOf(answered) };
}

export function messageOf(service: Service, row: MessageRow): Message {
  const { data } = service;
  // Takes hidden_for out of the spread, or everybody would learn who has hidden the message.
  // sender_id goes too, as the sender's face replaces it.
  const { sender_id, reply, hidden_for: _, ...fields } = row;
  const sender = data.users.get(sender_id);
  const chat = data.chats.get(row.chat_id) as ChatRow;
  return {
    ...fields,
    reactions: row.reactions ?? [],
    media: mediaOf(row),
    sender: sender ? faceOf(sender) : null,
    ...(reply && { reply_to: replyOf(service, reply) }),
    ...(chat.type === 'channel' ? { views: viewsOf(service, row) } : { read: data.readByOthers(chat.id, sender_id) >= row.id }),
  };
}

/**
 * Adds the members who have read this far to the stored number: 40 stored views and three such
 * members give 43. The parameter is a local copy, so the row stays as it is.
 */
function viewsOf({ data }: Service, { chat_id, id, views = 0 }: MessageRow): number {
  for (const member of data.membersOf(chat_id).values()) if (member.read >= id) views++;
  return views;
}

function unreadOf({ data }: Service, member: MemberRow): number {
  const list = data.messagesOf(member.chat_id);
  let count = 0;
  // Walks back from the newest message and stops at the first one read, which relies on the list
  // being in order of id. With read at 7 and messages 6 to 9, only 9 and 8 are looked at, and an
  // own message among them doesn't count.
  for (let at = list.length - 1; at >= 0 && list[at].id > member.read; at--) {
    const message = list[at];
    if (message.type !== 'system' && message.sender_id !== member.user_id && isVisible(message, member)) count++;
  }
  return count;
}

/** What the chat list tells of new messages. */
export function newsOf(service: Service, chatId: number, member?: MemberRow): Pick<Chat, 'last_message' | 'unread' | 'mentions'> {
  const { data } = service;
  const last = data.messagesOf(chatId).findLast((message) => isVisible(message, member));
  const last_message = last ? messageOf(service, last) : null;
  // Somebody who only looks at the chat has no read position, so there is nothing to count from.
  if (!member) return { last_message };
  return { last_message, unread: unreadOf(service, member), mentions: mentionsOf(service, member) };
}

/** Mentions not seen yet, as far as their messages still exist. */
export const mentionsOf = ({ data }: Service, { mentions = [] }: MemberRow): number =>
  mentions.filter((id) => data.messages.get(id)).length;

/** A chat as one person sees it; `full` adds the other members of a group. */
export function chatFor(service: Service, chat: ChatRow, userId: number, full = false): Chat {
  const { data } = service;
  const member = data.member(chat.id, userId);
  const members = data.membersOf(chat.id);
  // Checked for visibility below, since a member may have cleared or hidden the pinned message.
  const pinned = data.messages.get(chat.pinned_id);
  const { id, type, title, username, description, avatar, color, is_public, saved, verified } = chat;
  const record: Chat = {
    ...{ id, type, title, username, description, avatar, color, is_public, saved, verified },
    member: !!member,
    role: member?.role ?? null,
    ...newsOf(service, chat.id, member),
    pinned_message: pinned && isVisible(pinned, member) ? messageOf(service, pinned) : null,
    ttl: 0,
  };
  if (member) {
    record.last_read_id = member.read;
    // Channels count views instead of telling how far others have read.
    record.peer_read_id = type === 'channel' ? 0 : data.readByOthers(id, userId);
    record.pinned = member.pinned ?? 0;
    record.archived = !!member.archived;
    record.muted = !!member.muted;
  }
  if (type !== 'private') record.members_count = members.size + (chat.audience ?? 0);
  else if (!saved) {
    // A private chat has no title of its own to show: it takes the other person's name, so both
    // sides see different titles. If nobody else is left, the chat's own title stays.
    const peer = data.users.get([...members.keys()].find((one) => one !== userId));
    if (peer) {
      record.title = peer.name;
      record.peer = userFor(service, peer, userId);
      record.i_blocked = data.blocked(userId, peer.id);
      record.write_restricted = data.blocked(peer.id, userId);
    }
  }
  // Channels never list their members, even when the full record is asked for.
  if (full && member && type === 'group') record.members = [...members.values()].map((one) => memberRecord(service, one, userId));
  return record;
}

/**
 * Expects the user of a membership to exist, as the cast hides a missing one and building the
 * record would then throw. The bio is left out of member lists.
 */
function memberRecord(service: Service, { user_id, role }: MemberRow, viewer: number): ChatMember {
  const user = service.data.users.get(user_id) as UserRow;
  const { bio: _, ...face } = userFor(service, user, viewer);
  return { ...face, role };
}

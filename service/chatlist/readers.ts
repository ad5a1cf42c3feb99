import type { Service } from '../base/service';
import type { ChatRow, MemberRow } from '../chats/tables';

declare module '../base/service' {
  interface Happenings {
    /** Somebody has come into a group or channel, or has left it. */
    joined: { chat: ChatRow; member: MemberRow };
    left: { chat: ChatRow; member: MemberRow };
    /** A group or channel is open to others than before: to everybody, to those who pay, or to its members alone. */
    'readers changed': ChatRow;
  }
}

/** Who reads a group or channel changes here and nowhere else: areas keep for people what they have bought there. */

/** Opens a chat to everybody, for a price, or to its members alone. Other changes may come along. */
export function changeReaders({ db, events }: Service, chat: ChatRow, changes: Partial<ChatRow>): ChatRow {
  const changed = db.change('chats', chat, changes);
  events.tell('readers changed', changed);
  return changed;
}

/** Takes somebody out of a chat, by their own will or not. */
export function takeMemberOut({ db, events }: Service, chat: ChatRow, member: MemberRow): void {
  db.delete('members', chat.id, member.user_id);
  events.tell('left', { chat, member });
}

import type { Service } from '../base/service';
import type { ChatRow, MemberRow } from '../chats/tables';

declare module '../base/service' {
  interface Happenings {
    /** Somebody has joined or left a group or channel. */
    joined: { chat: ChatRow; member: MemberRow };
    left: { chat: ChatRow; member: MemberRow };
    /** A group or channel has become public, paid or private. */
    'readers changed': ChatRow;
  }
}

/**
 * Only these functions change who can read a group or channel: areas rely on their events to keep what people have bought there.
 */

/** Makes a chat public, paid or private. `changes` may have other fields, too. */
export function changeReaders({ db, events }: Service, chat: ChatRow, changes: Partial<ChatRow>): ChatRow {
  const changed = db.change('chats', chat, changes);
  events.tell('readers changed', changed);
  return changed;
}

/** Removes a member, whether they leave or are put out. */
export function takeMemberOut({ db, events }: Service, chat: ChatRow, member: MemberRow): void {
  db.delete('members', chat.id, member.user_id);
  events.tell('left', { chat, member });
}

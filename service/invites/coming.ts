/*
 * Lets people look at an invitation link and join by it. Both routes resolve the code through
 * inviteOf and ask whyOver whether the link still works, but people who are already members pass
 * regardless. Joining either enters the chat at once or, if the link needs approval, leaves a row
 * in join_requests for the managers to answer. The listener at the end clears requests that
 * joining has made pointless.
 */
import type { InvitePreview } from '#common/records/invites';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { enter } from '../chatlist/joining';
import { countMembers } from '../chatlist/records';
import type { ChatRow } from '../chats/tables';
import { friendsIn } from '../people/friendship';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { subOffered } from '../subscriptions/offer';
import { keepers, tellWaiting, whyOver } from './links';
import type { InviteRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** Somebody has asked to join a group or channel. */
    'join asked': { chat: ChatRow; user: UserRow };
  }
}

/** Requests of people who open an invitation link. */
export function coming(service: Service): void {
  const { db, events, realtime, routes } = service;

  // Accepts the code with or without its leading plus, as links are written "/+code". A missing
  // link and a missing chat give the same refusal.
  const inviteOf = (code: string): { invite: InviteRow; chat: ChatRow } => {
    const invite = db.get('invites', code.replace(/^\+/, ''));
    const chat = db.get('chats', invite?.chat_id);
    if (!invite || !chat) refuse(404, 'Такой ссылки нет: возможно, её сбросили');
    return { invite, chat };
  };

  routes.on('GET /api/invite/:code', ({ me, code }): InvitePreview => {
    const { invite, chat } = inviteOf(code);
    const member = !!db.get('members', chat.id, me.id);
    // A member sees the preview even when the link has expired or is full.
    const over = !member && whyOver(service, invite);
    if (over) refuse(410, over);
    const { id, type, title, avatar = null, avatar_video, color, verified, is_public, server, description } = chat;
    // Friends of the reader who are in the chat already, 50 at most.
    const friends = db.all<UserRow>`
      SELECT * FROM users
      WHERE id IN (${friendsIn(me.id)}) AND EXISTS (SELECT 1 FROM members WHERE chat_id = ${id} AND user_id = users.id)
      LIMIT 50`;
    return {
      chat: {
        id,
        type,
        title,
        avatar,
        avatar_video,
        color,
        verified,
        is_public,
        server,
        description,
        ...subOffered(chat),
        members_count: countMembers(service, chat),
      },
      friends: friends.map((friend) => faceOf(service, friend, me.id)),
      approval: !!invite.approval,
      member,
      requested: !!db.get('join_requests', id, me.id),
    };
  });

  routes.on('POST /api/invite/:code/join', ({ me, code }) => {
    const { invite, chat } = inviteOf(code);
    // Comes before the checks of the link, so a member can open an old link again, and it costs no
    // use.
    if (db.get('members', chat.id, me.id)) return { chat: enter(service, chat, me) };
    const over = whyOver(service, invite);
    if (over) refuse(410, over);
    if (db.get('bans', chat.id, me.id)) refuse(403, 'Администраторы закрыли вам вход в этот чат');
    if (invite.approval) {
      // Asking again changes nothing, so the managers aren't told twice. The table also holds just
      // one request per person and chat.
      if (db.get('join_requests', chat.id, me.id)) return { requested: true };
      // No use is counted yet. That happens on approval, which finds the link by the code stored
      // here.
      db.add('join_requests', { chat_id: chat.id, user_id: me.id, code: invite.code, created_at: Date.now() });
      // The face is made for each reader separately.
      realtime.send(keepers(service, chat), 'join_request', (reader) => ({
        chat_id: chat.id,
        title: chat.title,
        user: faceOf(service, me, reader),
      }));
      tellWaiting(service, chat);
      events.tell('join asked', { chat, user: me });
      return { requested: true };
    }
    // Only a direct entry counts here: a link with max_uses 1 is full for the next person after
    // this.
    db.change('invites', invite, { uses: invite.uses + 1 });
    return { chat: enter(service, chat, me) };
  });

  // They may have joined by another way.
  events.on('joined', ({ chat, member }) => {
    // The new number goes out only if there was a request to delete, not after each entry.
    if (db.delete('join_requests', chat.id, member.user_id)) tellWaiting(service, chat);
  });
}

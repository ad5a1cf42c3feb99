/*
 * Lists, creates and revokes a chat's invitation links and answers requests to join. Each route
 * first goes through keptBy, which settles that the chat is a group or channel and that the person
 * may invite. Links are rows of invites, and requests remember the code they came by, so approving
 * one counts a use of that link. After an answer tellWaiting sends the new number of requests to
 * the connected managers.
 */
import { LENGTHS } from '#common/limits';
import type { ChatInvites } from '#common/records/invites';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { enter } from '../chatlist/joining';
import { ownChat } from '../chats/access';
import { logOnServer } from '../chats/audit';
import { need } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { isFull, mainOf, newCode, tellWaiting, whyOver } from './links';
import type { InviteRow, RequestRow } from './tables';

const HOUR = 3_600_000;
const MOST_LINKS = 100;

/** Requests of those who manage a chat's links and approve new members. */
export function keeping(service: Service): void {
  const { db, realtime, routes } = service;

  // Returns the chat if the person may manage its links, and refuses otherwise. Private chats have
  // no links, so they are refused before rights are looked at.
  const keptBy = (id: number, me: UserRow): ChatRow => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.pair) refuse(400, 'Ссылки бывают у групп и каналов');
    need(service, chat, member, 'invite_users', 'Приглашать могут администраторы');
    return chat;
  };

  routes.on('GET /api/chats/:id/invites', ({ me, id, site }): ChatInvites => {
    const chat = keptBy(id, me);
    // Called for its effect: it makes the primary link if there is none, so that the list below
    // contains it.
    mainOf(service, id);
    // The primary link sorts first, because "main IS NOT TRUE" is 0 for it and 1 for the rest,
    // including rows where main is null. The others follow from newest to oldest.
    const rows = db.all<InviteRow>`SELECT * FROM invites WHERE chat_id = ${id} ORDER BY main IS NOT TRUE, rowid DESC`;
    const requests = db.all<RequestRow>`SELECT * FROM join_requests WHERE chat_id = ${id} ORDER BY created_at`;
    return {
      invites: rows.map((invite) => {
        const { code, main = false, name, uses, max_uses, expires_at = null, approval = false } = invite;
        const link = `${site}/+${code}`;
        // Expired covers more than time: a link that is full, or whose maker may no longer invite,
        // is shown as expired too.
        return { code, link, primary: main, name, uses, max_uses, expires_at, expired: !!whyOver(service, invite), approval };
      }),
      requests: requests.map(({ user_id, created_at }) => ({
        user: faceOf(service, db.get('users', user_id) as UserRow, me.id),
        created_at,
      })),
      is_public: !!chat.is_public,
      username: chat.username ?? null,
    };
  });

  routes.keyed('POST /api/chats/:id/invites', ({ me, id, body, site }) => {
    keptBy(id, me);
    // Counts all rows of the chat, so the primary link and expired ones take up places as well.
    if (db.number`SELECT count(*) FROM invites WHERE chat_id = ${id}` >= MOST_LINKS) refuse(400, `Можно создать до ${MOST_LINKS} ссылок`);
    // 0 hours means no end, and 0 for max_uses means no limit. Longer terms are cut to 24 * 366 =
    // 8784 hours.
    const hours = check.id(body.expire_hours ?? 0, 'Срок действия');
    const { code } = db.add('invites', {
      code: newCode(),
      chat_id: id,
      name: check.text(body.name, 'Название', LENGTHS.invite),
      uses: 0,
      max_uses: Math.min(check.id(body.max_uses ?? 0, 'Лимит'), 100_000),
      expires_at: hours ? Date.now() + Math.min(hours, 24 * 366) * HOUR : undefined,
      approval: check.flag(body.approval ?? false, 'Вступление по заявке'),
      by_id: me.id,
    });
    logOnServer(service, id, 'invite_create', me);
    return { link: `${site}/+${code}` };
  });

  routes.on('POST /api/chats/:id/invites/:code/revoke', ({ me, id, code }) => {
    keptBy(id, me);
    const invite = db.get('invites', code);
    // Also refuses a code that belongs to another chat, so managing one chat gives no power over
    // the links of others.
    if (invite?.chat_id !== id) refuse(404, 'Эту ссылку уже удалили');
    db.delete('invites', code);
    logOnServer(service, id, 'invite_revoke', me, { target: invite.name || undefined });
    // Revoking the primary link makes a new one at once, as mainOf finds none, and sends it to the
    // person who did it.
    if (invite.main) realtime.send([me.id], 'chat', { id, invite_link: `/+${mainOf(service, id).code}` });
  });

  routes.on('POST /api/chats/:id/requests/:user_id', ({ me, id, user_id, body }) => {
    const chat = keptBy(id, me);
    const user = db.get('users', user_id);
    const asked = db.get('join_requests', id, user_id);
    if (!user || !asked) refuse(404, 'На эту заявку уже ответили');
    // Removed before the person enters, so that a listener for "joined" finds no request left and
    // the number goes out once, at the end.
    db.delete('join_requests', id, user_id);
    if (check.flag(body.approve, 'Ответ')) {
      const invite = db.get('invites', asked.code);
      // Only the number of uses matters here. A link that has expired since the request doesn't
      // prevent approval.
      if (invite && isFull(invite))
        refuse(409, 'Ссылка, по которой пришла заявка, пускала меньше людей. Отклоните её или добавьте человека сами');
      // If the link was revoked in the meantime, this changes no row, and the person still enters.
      db.run`UPDATE invites SET uses = uses + 1 WHERE code = ${asked.code}`;
      enter(service, chat, user);
      logOnServer(service, id, 'invite_accept', me, { target_id: user_id });
    }
    tellWaiting(service, chat);
  });
}

import { LENGTHS } from '../../www/app/core/limits';
import type { ChatInvites, InvitePreview } from '../../www/app/views/invites/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import { secret } from '../base/secret';
import type { Area, Service } from '../base/service';
import { enter } from '../chatlist/joining';
import { countMembers } from '../chatlist/records';
import { ownChat } from '../chats/access';
import { logOnServer } from '../chats/audit';
import { listeners } from '../chats/members';
import { ChatRights, may, need } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import { friendsIn } from '../people/friendship';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';

/** Links that lead into groups and channels, and those who ask to be let in. */

interface InviteRow {
  code: string;
  chat_id: number;
  main?: boolean;
  name: string;
  uses: number;
  max_uses: number;
  expires_at?: number;
  approval?: boolean;
  /** Who has made it: it lets people in for as long as they may do so. */
  by_id?: number;
}

interface RequestRow {
  chat_id: number;
  user_id: number;
  /** The link by which they came. */
  code: string;
  created_at: number;
}

declare module '../base/database' {
  interface Tables {
    invites: InviteRow;
    join_requests: RequestRow;
  }
}

declare module '../base/service' {
  interface Happenings {
    /** Somebody has asked to be let into a group or channel. */
    'join asked': { chat: ChatRow; user: UserRow };
  }
}

const HOUR = 3_600_000;
const MOST_LINKS = 100;

const newCode = (): string => secret(12).replace(/[^a-z\d]/gi, 'x');
const isFull = ({ max_uses, uses }: InviteRow): boolean => max_uses > 0 && uses >= max_uses;

/** Why a link lets nobody in any more, if it doesn't. */
function whyOver(service: Service, invite: InviteRow): string | undefined {
  const { chat_id, by_id, expires_at } = invite;
  if (expires_at && expires_at <= Date.now()) return 'Срок этой ссылки вышел';
  if (isFull(invite)) return 'По этой ссылке уже пришли все, кого она пускает';
  const chat = by_id && service.db.get('chats', chat_id);
  const mayInvite = !chat || may(service, chat, service.db.get('members', chat_id, by_id), 'invite_users');
  return mayInvite ? undefined : 'Эта ссылка больше не действует: кто её создал, уже не приглашает сюда';
}

function start(service: Service): void {
  const { db, events, realtime, routes } = service;

  /** The link that every group and channel has; it is made when somebody first asks for it. */
  const mainOf = (chat_id: number): InviteRow =>
    db.one<InviteRow>`SELECT * FROM invites WHERE chat_id = ${chat_id} AND main` ??
    db.add('invites', { code: newCode(), chat_id, main: true, name: '', uses: 0, max_uses: 0 });
  const waiting = (chat_id: number): number => db.number`SELECT count(*) FROM join_requests WHERE chat_id = ${chat_id}`;

  events.on('chat record', ({ record, chat, member }) => {
    if (!member || chat.pair || !new ChatRights(service, chat).of(member).has('invite_users')) return;
    // Without a host: whoever reads the record may have come by another address than the next one.
    record.invite_link = `/+${mainOf(chat.id).code}`;
    record.join_requests = waiting(chat.id);
  });

  /** Those who are connected and decide who comes in. */
  const keepers = (chat: ChatRow): number[] => {
    const rights = new ChatRights(service, chat);
    return listeners(service, chat.id).filter((reader) => rights.of(db.get('members', chat.id, reader)).has('invite_users'));
  };
  const tellWaiting = (chat: ChatRow) => realtime.send(keepers(chat), 'chat', { id: chat.id, join_requests: waiting(chat.id) });

  const inviteOf = (code: string): { invite: InviteRow; chat: ChatRow } => {
    const invite = db.get('invites', code.replace(/^\+/, ''));
    const chat = db.get('chats', invite?.chat_id);
    if (!invite || !chat) refuse(404, 'Такой ссылки нет: возможно, её сбросили');
    return { invite, chat };
  };

  routes.on('GET /api/invite/:code', ({ me, code }): InvitePreview => {
    const { invite, chat } = inviteOf(code);
    const member = !!db.get('members', chat.id, me.id);
    const over = !member && whyOver(service, invite);
    if (over) refuse(410, over);
    const { id, type, title, avatar = null, avatar_video, color, verified, is_public, server, description, sub_price } = chat;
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
        sub_price,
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
    if (db.get('members', chat.id, me.id)) return { chat: enter(service, chat, me) };
    const over = whyOver(service, invite);
    if (over) refuse(410, over);
    if (db.get('bans', chat.id, me.id)) refuse(403, 'Администраторы закрыли вам вход в этот чат');
    if (invite.approval) {
      if (db.get('join_requests', chat.id, me.id)) return { requested: true };
      db.add('join_requests', { chat_id: chat.id, user_id: me.id, code: invite.code, created_at: Date.now() });
      realtime.send(keepers(chat), 'join_request', (reader) => ({
        chat_id: chat.id,
        title: chat.title,
        user: faceOf(service, me, reader),
      }));
      tellWaiting(chat);
      events.tell('join asked', { chat, user: me });
      return { requested: true };
    }
    db.change('invites', invite, { uses: invite.uses + 1 });
    return { chat: enter(service, chat, me) };
  });

  // Whoever has come in by another way waits no longer.
  events.on('joined', ({ chat, member }) => {
    if (db.delete('join_requests', chat.id, member.user_id)) tellWaiting(chat);
  });

  const keptBy = (id: number, me: UserRow): ChatRow => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.pair) refuse(400, 'Ссылки бывают у групп и каналов');
    need(service, chat, member, 'invite_users', 'Приглашать могут администраторы');
    return chat;
  };

  routes.on('GET /api/chats/:id/invites', ({ me, id, site }): ChatInvites => {
    const chat = keptBy(id, me);
    mainOf(id);
    const rows = db.all<InviteRow>`SELECT * FROM invites WHERE chat_id = ${id} ORDER BY main IS NOT TRUE, rowid DESC`;
    const requests = db.all<RequestRow>`SELECT * FROM join_requests WHERE chat_id = ${id} ORDER BY created_at`;
    return {
      invites: rows.map((invite) => {
        const { code, main = false, name, uses, max_uses, expires_at = null, approval = false } = invite;
        const link = `${site}/+${code}`;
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
    if (db.number`SELECT count(*) FROM invites WHERE chat_id = ${id}` >= MOST_LINKS) refuse(400, `Можно создать до ${MOST_LINKS} ссылок`);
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
    if (invite?.chat_id !== id) refuse(404, 'Эту ссылку уже удалили');
    db.delete('invites', code);
    logOnServer(service, id, 'invite_revoke', me, { target: invite.name || undefined });
    if (invite.main) realtime.send([me.id], 'chat', { id, invite_link: `/+${mainOf(id).code}` });
  });

  routes.on('POST /api/chats/:id/requests/:user_id', ({ me, id, user_id, body }) => {
    const chat = keptBy(id, me);
    const user = db.get('users', user_id);
    const asked = db.get('join_requests', id, user_id);
    if (!user || !asked) refuse(404, 'На эту заявку уже ответили');
    db.delete('join_requests', id, user_id);
    if (check.flag(body.approve, 'Ответ')) {
      const invite = db.get('invites', asked.code);
      if (invite && isFull(invite))
        refuse(409, 'Ссылка, по которой пришла заявка, пускала меньше людей. Отклоните её или добавьте человека сами');
      db.run`UPDATE invites SET uses = uses + 1 WHERE code = ${asked.code}`;
      enter(service, chat, user);
    }
    tellWaiting(chat);
  });
}

export default {
  needs: ['roles'],
  steps: [
    `CREATE TABLE invites (
       code TEXT PRIMARY KEY,
       chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
       main BOOL,
       name TEXT NOT NULL,
       uses INTEGER NOT NULL,
       max_uses INTEGER NOT NULL,
       expires_at INTEGER,
       approval BOOL
     );
     CREATE INDEX invites_by_chat ON invites (chat_id);
     CREATE TABLE join_requests (
       chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
       user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
       code TEXT NOT NULL,
       created_at INTEGER NOT NULL,
       PRIMARY KEY (chat_id, user_id)
     ) WITHOUT ROWID;`,
    'ALTER TABLE invites ADD COLUMN by_id INTEGER',
  ],
  start,
} satisfies Area;

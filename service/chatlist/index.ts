/*
 * Serves the requests by which users list, open, create, join and leave chats. Handlers first look
 * up the chat with the user's access to it, then change rows, then tell the members. Chats and
 * members go out through `chatFor` and `memberFor`, which build a record for one reader, so a
 * record made for one user must not be sent to another. Leaving has three outcomes: a private chat
 * is cleared for one side, an owner's chat ends for all, and any other member is taken out alone.
 */
import { kindName } from '#common/chats/kindname';
import { quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import { Allowance } from '../base/allowance';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { OwnCall } from '../base/routes';
import type { Area, Service } from '../base/service';
import { sql } from '../base/sql';
import { anyWith } from '../base/words';
import { mayLose, ownChat, ownPlace, seenChat } from '../chats/access';
import { join, lastMessage, peerOf, privateChat, tellChat } from '../chats/members';
import { adminRightsOf } from '../chats/rights';
import { type ChatRow, type MemberRow, RANK } from '../chats/tables';
import { note, verb } from '../messages/posting';
import { freeName } from '../people/names';
import { allows } from '../people/privacy';
import type { UserRow } from '../people/tables';
import { uploaded } from '../uploads/files';
import { endChat } from './ending';
import { joinChat } from './joining';
import { peers } from './peers';
import { changePlace, places } from './places';
import { takeMemberOut } from './readers';
import { chatFor, memberFor, tellCount } from './records';

/** Chats as each user has them: creating, opening, joining and leaving them, and their place in the list. */
function start(service: Service): void {
  const { db, events, realtime, routes } = service;
  /** New groups appear in the lists of others unasked, so one person can make 50 at once, and then one a minute. */
  const gathered = new Allowance<number>(50, 1 / 60);
  places(service);
  peers(service);

  // Records are built for each user separately, so those who aren't online are skipped.
  events.on('chat back', ({ chat, users }) => {
    for (const id of users) if (realtime.online(id)) realtime.send([id], 'chat', chatFor(service, chat, id));
  });

  // A private chat that the user has left keeps its member row with `away` set, and is left out
  // here. `IS NOT TRUE` also keeps rows where `away` is null.
  routes.on('GET /api/chats', ({ me }) => {
    const own = db.all<ChatRow>`
      SELECT chats.* FROM members JOIN chats ON chats.id = chat_id WHERE user_id = ${me.id} AND away IS NOT TRUE`;
    // These rows are read at once: with hundreds of chats, single queries would take half as long again.
    const peers = own.flatMap((chat) => peerOf(chat, me.id) ?? []);
    // Chats without a peer add nothing. For user 3 with one private chat with 7 this is [3, 7],
    // and `blocks` below asks for both [3, 7] and [7, 3], since a block may come from either side.
    const people = [me.id, ...peers];
    const keys = {
      chats: own.map(({ id }) => [id]),
      members: own.map(({ id }) => [id, me.id]),
      users: people.map((id) => [id]),
      contacts: people.map((id) => [me.id, id]),
      premium: people.map((id) => [id]),
      blocks: people.flatMap((id) => [
        [me.id, id],
        [id, me.id],
      ]),
    };
    return db.reading(keys, () => own.map((chat) => chatFor(service, chat, me.id)));
  });

  routes.on('GET /api/chats/:id', ({ me, id }) => chatFor(service, seenChat(service, id, me).chat, me.id));

  /** A page of the members, owner and administrators first, or those whom a search finds. */
  routes.on('GET /api/chats/:id/members', ({ me, id, query }) => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.type === 'channel' && !adminRightsOf(service, chat, member)) refuse(403, 'Подписчиков видят администраторы');
    const q = query.get('q')?.trim();
    const words = q ? anyWith(q) : null;
    // Without this, a search that yields no usable words would run unfiltered and list everybody.
    if (q && !words) return [];
    // `after` is the user id of the last member on the previous page. If that person is no longer
    // a member, the list begins again from the top.
    const after = db.get('members', id, check.number(query.get('after'), 0));
    // A page continues after the pair of rank and user id, the same order as in ORDER BY. The user
    // id makes places within one rank distinct, so members with equal rank are neither skipped nor
    // repeated between pages. The rank of `after` is read from the table, not taken from the
    // client.
    const rows = db.all<MemberRow>`
      SELECT * FROM members
      WHERE chat_id = ${id}
        ${after ? sql`AND (${RANK}, user_id) > (SELECT ${RANK}, user_id FROM members WHERE chat_id = ${id} AND user_id = ${after.user_id})` : sql``}
        ${words ? sql`AND user_id IN (SELECT rowid FROM users_words WHERE users_words MATCH ${words})` : sql``}
        ${query.has('bots') ? sql`AND user_id IN (SELECT id FROM users WHERE is_bot)` : sql``}
      ORDER BY ${RANK}, user_id
      LIMIT ${check.number(query.get('limit'), 100, 200)}`;
    return rows.map((row) => memberFor(service, row, me.id));
  });

  routes.on('POST /api/chats/private', ({ me, body }) => {
    const user = db.get('users', check.id(body.user_id, 'Пользователь')) ?? refuse(404, 'Пользователь не найден');
    const chat = privateChat(service, me.id, user.id);
    // Brings the chat back into the list if this user had left it.
    return changePlace(service, db.get('members', chat.id, me.id) as MemberRow, { away: false });
  });

  // Returns only the id. The second function given to `routes.keyed` builds the answer from it.
  const create = ({ me, body }: OwnCall): number => {
    const type = check.oneOf(body.type, ['group', 'channel'], 'Тип чата');
    const is_public = check.flag(body.is_public, 'Публичность');
    const title = check.text(body.title, 'Название', LENGTHS.title, 1);
    const description = check.text(body.description, 'Описание', LENGTHS.about);
    const username = is_public ? freeName(db, body.username, 'Публичная ссылка') : null;
    const avatar = body.avatar ? uploaded(service, body.avatar).url : null;
    // The creator joins separately as owner, so their own id is taken out.
    const others = check.ids(body.members ?? [], 'Участники', 1000).filter((id) => id !== me.id);
    if (type === 'channel' && others.length) refuse(400, 'На канал подписываются сами');
    // Only groups that begin with other members use up the allowance. `wait` is in seconds: 12.5
    // gives a `retry_at` 12500 ms from now.
    const wait = others.length ? gathered.wait(me.id) : 0;
    if (wait) refuse(429, 'Слишком много новых групп подряд. Попробуйте позже', { retry_at: Date.now() + Math.ceil(wait * 1000) });
    if (others.length) gathered.take(me.id);
    // All members are looked up before the first row is written, so an unknown id leaves no
    // half-made chat.
    const members = others.map((id) => db.get('users', id) ?? refuse(404, 'Пользователь не найден'));

    const fresh = db.add('chats', { type, title, description, username, avatar, is_public });
    // The colour comes from the id, which exists only after the row is added: id 13 gives 13 % 8 =
    // 5.
    const chat = db.change('chats', fresh, { color: fresh.id % 8 });
    join(service, chat.id, me.id, { role: 'owner' });
    // People who don't let this user add them are left out silently: otherwise a block would show.
    for (const user of members) {
      if (!allows(service, user, me.id, 'groups')) continue;
      const member = join(service, chat.id, user.id, { by: me });
      if (user.is_bot) events.tell('joined', { chat, member });
    }
    // Sent once everybody has joined, so the creator and the added members all get the chat, each
    // with their own record.
    tellChat(service, chat.id, 'chat', (reader) => chatFor(service, chat, reader));
    note(service, chat.id, type === 'group' ? `${me.name} ${verb(me, 'создал')} группу ${quoted(chat.title)}` : 'Канал создан');
    return chat.id;
  };
  routes.keyed('POST /api/chats', create, (id, { me }) => chatFor(service, ownChat(service, id, me).chat, me.id));

  routes.on('POST /api/chats/:id/join', ({ me, id }) => joinChat(service, id, me));

  // `leave` is declared below, which works because the arrow function reads it only when a request
  // comes. It looks up the member's place itself, after `mayLose` has finished.
  routes.async(
    'DELETE /api/chats/:id',
    (call) => mayLose(service, call),
    ({ me, id, body }) => leave(me, id, body.for_all === true),
  );

  // Leaving and deleting for all are separate requests: ownership may change while the client asks for confirmation.
  const leave = (me: UserRow, id: number, forAll: boolean) => {
    const { chat, member } = ownPlace(service, id, me);
    // `for_all` must match the role: a member who sends true gets 403, an owner who sends false
    // gets 409. Private chats have no owner to check, so the flag doesn't matter there.
    if (!chat.pair && forAll !== (member.role === 'owner')) {
      const { whom } = kindName(chat);
      if (forAll) refuse(403, `Удалить ${whom} может только владелец`);
      refuse(409, `Вы владелец: передайте ${whom} другому или удалите для всех`);
    }
    // Stands before the branches, as the user's mentions go in all three cases.
    db.run`DELETE FROM mentions WHERE user_id = ${me.id} AND chat_id = ${id}`;
    if (chat.pair) leavePrivate(service, chat, member);
    else if (member.role === 'owner') endChat(service, chat, me);
    else {
      realtime.send([me.id], 'chat_removed', { chat_id: id });
      takeMemberOut(service, chat, member);
      if (chat.type === 'group') note(service, id, `${me.name} ${verb(me, 'покинул')} ${kindName(chat).whom}`);
      tellCount(service, chat);
    }
  };
}

/** Clears a private chat for one side and removes it from their list. */
function leavePrivate(service: Service, chat: ChatRow, member: MemberRow): void {
  const { db, events, realtime } = service;
  const { user_id } = member;
  // No message is deleted, and the other side's row stays as it is. If the last message is 120,
  // `cleared` and `read` both become 120, so nothing is left unread for this side.
  const cleared = lastMessage(service, chat.id);
  const emptied = db.change('members', member, { cleared, away: !chat.saved, read: cleared, pinned: 0, archived: false });
  events.tell('left', { chat, member: emptied });
  // Must come before the 'chat' frame below, or the saved messages would vanish from the list
  // right after being sent.
  realtime.send([user_id], 'chat_removed', { chat_id: chat.id });
  // The saved messages stay in the list, empty.
  if (chat.saved) realtime.send([user_id], 'chat', chatFor(service, chat, user_id));
}

export default { needs: ['messages'], start } satisfies Area;

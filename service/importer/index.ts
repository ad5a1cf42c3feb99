/*
 * Brings an exported chat into the messenger, either into a private chat once the other person
 * agrees or into a new group owned by the importer. Parsing stores a draft and an `imports` row,
 * whose `state` then steers the work: 'read' after parsing, 'asked' while a request waits for an
 * answer, 'coming' while messages are carried over. Slow work sits in the functions that handlers
 * return. The state is set to 'coming' before that work begins, so a repeated call is refused and
 * the next start can resume it.
 */
import { inspect } from 'node:util';
import { LARGEST_FILE, LENGTHS, PER_PAGE } from '#common/limits';
import type { ExportAnalysis, ExportChoice, ImportAnswer } from '#common/records/importer';
import type { HistoryLine, ImportMedia } from '#common/types';
import * as check from '../base/check';
import { asWork } from '../base/context';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { chatFor } from '../chatlist/records';
import { ownChat } from '../chats/access';
import { join } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { seenMessage } from '../messages/access';
import { moving } from '../messages/moving';
import { changeMedia, post } from '../messages/posting';
import type { UserRow } from '../people/tables';
import { uploaded } from '../uploads/files';
import { chatForGiving } from '../wallet/transfers';
import { linesIn, MOST, people } from './bringing';
import { carrier } from './carrying';
import { clockOf } from './clock';
import { dropExport, keepExport, leftovers } from './leftovers';
import { draftPath, readExport } from './reading';
import { type ImportRow, steps } from './tables';

/** Imports chats from other messengers into a private chat or a new group. */

/** In large groups, only the most active authors are listed. */
const SHOWN_AUTHORS = 500;

function start(service: Service): void {
  const { db, events, routes } = service;
  moving(service);
  leftovers(service);
  const { inTurn, carry, tellDone } = carrier(service);

  events.on('message record', ({ record, message: { import_id, author_id } }) => {
    if (!import_id) return;
    // The ids are blanked only in the outgoing record; the lookup below uses the values taken from
    // the message.
    Object.assign(record, { imported: true, import_id: undefined, author_id: undefined });
    // Author 13 becomes a sender with id -13 and colour 13 % 8 = 5. If the row isn't found, the
    // sender stays as it was.
    const author = db.get('import_authors', author_id);
    // Authors without an account get a negative id.
    if (author) record.sender = { id: -author.id, name: author.name, color: author.id % 8 };
  });

  routes.on('POST /api/import/parse', ({ me, body }) => {
    const { file } = uploaded(service, body.url);
    if (file.user_id !== me.id) refuse(404, 'Файл не найден. Загрузите его ещё раз');
    if (file.virus) refuse(400, 'В файле найден вирус');
    if (file.size > LARGEST_FILE.history) refuse(413, 'Файл больше 200 МБ. Экспортируйте чат без видео или разбейте экспорт на части.');
    const name = check.text(body.name, 'Название файла', 300);
    const index = body.chat_index === undefined ? undefined : check.id(body.chat_index, 'Чат');
    // Exports have local times of the user's device.
    const clock = clockOf(body.zone === undefined ? undefined : check.text(body.zone, 'Часовой пояс', 100));
    // The one-day deadline is set before reading, so it also covers a file that can't be parsed or
    // a choice of chats that is never answered.
    keepExport(service, file.id, 1);
    return async (): Promise<ExportAnalysis | ExportChoice> => {
      const read = await inTurn(() => readExport(service, file, name, me, clock, index));
      // No import is stored yet, and readExport has removed its draft. The client sends the same
      // file again with `chat_index`.
      if ('choose' in read) return read;
      const { token, root, found, authors } = read;
      const keep = () => {
        const { id: import_id } = db.add('imports', { token, user_id: me.id, upload: file.id, root, found, state: 'read', own: [] });
        for (const { key, name } of authors) db.add('import_authors', { import_id, key, name });
      };
      // One transaction, so that an import is never stored with only some of its authors.
      asWork(() => db.transaction(keep));
      // All authors are stored, but only the first 500 are returned. They arrive sorted by their
      // number of messages, so the cut drops the least active.
      return { token, ...found, too_many: found.count > MOST, authors: authors.slice(0, SHOWN_AUTHORS) };
    };
  });

  // Posts the request into the private chat, then links the import to that message. The message
  // comes first because its id is stored in the row: askedFor finds the import by it. The export's
  // deadline grows from one day to 30, as the answer may take long.
  const ask = (row: ImportRow, me: UserRow, peer: UserRow, peer_key: string | undefined): ChatRow => {
    const { source, count, media, first_date: first, last_date: last } = row.found;
    const chat = chatForGiving(service, me, peer);
    const request = { source, count: Math.min(count, MOST), media, first, last, status: 'pending' };
    const message = post(service, { chat_id: chat.id, sender_id: me.id, type: 'import_req', media: request });
    db.change('imports', row, { state: 'asked', chat_id: chat.id, message_id: message.id, peer_id: peer.id, peer_key });
    keepExport(service, row.upload, 30);
    return chat;
  };

  routes.on('POST /api/import/run', ({ me, body }): ImportAnswer | (() => Promise<ImportAnswer>) => {
    const token = check.text(body.token, 'Файл', 100, 1);
    // Both conditions matter: a token that belongs to another user is answered like an unknown
    // one.
    const found = db.one<ImportRow>`SELECT * FROM imports WHERE token = ${token} AND user_id = ${me.id}`;
    if (!found) refuse(404, 'Этого файла уже нет. Выберите его ещё раз');
    if (found.state === 'coming') refuse(400, 'Эта история уже переносится');
    const own = check.list(body.me ?? [], 'Авторы', SHOWN_AUTHORS).map(String);
    const row = { ...found, own };
    const answer = { imported: Math.min(found.found.count, MOST), media: found.found.media };
    // Sent again after a lost answer: the import has already begun.
    if (found.state !== 'read') {
      // A missing `peer_id` and null count as equal, so a repeated group import passes, while a
      // repeat aimed at another person is refused.
      if ((found.peer_id ?? null) !== (body.peer_id ?? null)) refuse(400, 'Эта история уже отправлена в другой чат. Выберите файл ещё раз');
      const { chat } = ownChat(service, found.chat_id as number, me);
      return { chat: chatFor(service, chat, me.id), pending: found.state === 'asked', ...answer };
    }

    // Looks for an earlier import of the same chat. A later export has the same beginning, a partial one may have the same end.
    const { source, first_date, last_date } = found.found;
    // Rows in state 'read' don't count, so merely parsing a file twice raises no warning. The join
    // leaves out imports whose chat no longer exists. Source and title must match, and at least
    // one of the two dates.
    const twice = db.number`
      SELECT count(*) FROM imports JOIN chats ON chats.id = chat_id
      WHERE (user_id = ${me.id} OR peer_id = ${me.id}) AND state IN ('asked', 'done') AND found ->> 'source' = ${source}
        AND found ->> 'title' = ${found.found.title} AND (found ->> 'first_date' = ${first_date} OR found ->> 'last_date' = ${last_date})`;
    // The refusal carries `twice: true`, and the same request with `twice` set in its body passes
    // this check.
    if (twice && !body.twice) refuse(409, 'Эта переписка уже перенесена. Если перенести её ещё раз, сообщения повторятся', { twice: true });

    if (body.peer_id) {
      const peer = db.get('users', check.id(body.peer_id, 'Собеседник')) ?? refuse(404, 'Пользователь не найден');
      // Must be stored here, because the change made in `ask` doesn't include `own`.
      db.change('imports', found, { own });
      const chat = ask(row, me, peer, typeof body.peer_key === 'string' ? body.peer_key : undefined);
      return { chat: chatFor(service, chat, me.id), pending: true, ...answer };
    }

    const title = check.text(body.title, 'Название', LENGTHS.title, 1);
    const { id } = db.add('chats', { type: 'group', title });
    // The colour comes from the id, so the chat has to be added first: group 21 gets 21 % 8 = 5.
    db.change('chats', { id } as ChatRow, { color: id % 8 });
    // The group appears in the chat list when the import is complete.
    join(service, id, me.id, { role: 'owner', away: true });
    const coming = db.change('imports', row, { own, state: 'coming', chat_id: id });
    return async () => {
      // The group exists only for this import, so it is deleted when carrying fails. The error is
      // thrown again so that the request fails too.
      await carry(coming, { state: 'read' }).catch((error) => {
        asWork(() => db.delete('chats', id));
        throw error;
      });
      return { chat: chatFor(service, db.get('chats', id) as ChatRow, me.id), pending: false, ...answer };
    };
  });

  /** The history behind a request in a private chat. Only its two people can reach it. */
  const askedFor = (id: number, me: UserRow): ImportRow => {
    const { message } = seenMessage(service, id, me);
    const row = db.one<ImportRow>`SELECT * FROM imports WHERE message_id = ${message.id}`;
    if (!row || (me.id !== row.peer_id && me.id !== row.user_id)) refuse(404, 'Запрос не найден');
    // Accepting and declining both pass through here, so a request that is already closed or being
    // carried over can't be answered again.
    return row.state === 'asked' ? row : refuse(400, row.state === 'coming' ? 'История уже переносится' : 'Этот запрос уже закрыт');
  };

  // The other person can read the history before they agree.
  routes.async('GET /api/import/requests/:id/messages', async ({ me, id, query }): Promise<{ items: HistoryLine[]; next?: number }> => {
    const row = askedFor(id, me);
    const { authors, userOf } = people(service, row);
    // Counts lines of the draft, not message ids. A missing or unreadable number starts at the
    // beginning.
    const from = Number(query.get('after')) || 0;
    const items: HistoryLine[] = [];
    let at = 0;
    for await (const { by = '', text = '', type, at: created_at } of linesIn(draftPath(service, row.token))) {
      if (at++ < from) continue;
      // The page ends only when a further line exists. If a page held 50 lines, the line at index
      // 50 would return `next: 50`, and the next call would skip exactly the 50 lines already
      // shown.
      if (items.length === PER_PAGE.history) return { items, next: at - 1 };
      const user = db.get('users', userOf(by));
      // These lines aren't messages yet, so the id is the position in the draft, starting at 1.
      // The name of a matching account wins over the name in the export.
      items.push({ id: at, name: user?.name ?? authors.get(by)?.name ?? '', mine: user?.id === me.id, text, type, created_at });
    }
    return { items };
  });

  routes.on('POST /api/import/requests/:id/accept', ({ me, id }) => {
    const row = askedFor(id, me);
    // askedFor lets both people through, so the sender of the request has to be turned away here.
    if (row.peer_id !== me.id) refuse(403, 'Подтвердить может только собеседник');
    const coming = db.change('imports', row, { state: 'coming' });
    return async () => {
      // A failure skips tellDone and, unlike with a new group, doesn't delete the chat here.
      await carry(coming, { state: 'asked' });
      tellDone(row);
    };
  });

  routes.on('POST /api/import/requests/:id/decline', ({ me, id }) => {
    const row = askedFor(id, me);
    // The state has to change before dropExport, which does nothing while an import of the upload
    // is 'asked' or 'coming'. As 'read', the row is then deleted together with its draft.
    db.change('imports', row, { state: 'read' });
    changeMedia(service, row.message_id, { status: row.peer_id === me.id ? 'declined' : 'cancelled' });
    dropExport(service, row.upload);
  });

  // Deleting the request cancels the import.
  events.on('deleted', ({ message, reader }) => {
    if (message.type !== 'import_req' || reader) return;
    // The foreign key is null once the message is deleted.
    for (const row of db.all<ImportRow>`SELECT * FROM imports WHERE state = 'asked' AND message_id IS NULL`) {
      // Same order as for a declined request: dropExport would return early if the row were still
      // 'asked'.
      db.change('imports', row, { state: 'read' });
      dropExport(service, row.upload);
    }
  });

  // Continues imports that a restart has interrupted.
  for (const row of db.all<ImportRow>`SELECT * FROM imports WHERE state = 'coming'`)
    setImmediate(() => {
      // Runs after `start` has returned. A failure is printed here because no request is waiting
      // for it.
      carry(row, { state: row.peer_id ? 'asked' : 'read' })
        .then(() => tellDone(row))
        .catch((error) => service.print(`Import ${row.id}: ${inspect(error)}`));
    });
}

export default {
  needs: ['messages', 'uploads', 'wallet'],
  steps,
  start,
  kinds: { import_req: { show: (_, { id, media }) => ({ ...(media as ImportMedia), req_id: id }) } },
} satisfies Area;

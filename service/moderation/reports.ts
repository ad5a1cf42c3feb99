/*
 * Takes reports from users about messages, posts, people and chats, and stores them for the staff.
 * The route checks the body, then `report` calls the entry of `TARGETS` for the kind. That entry
 * looks the thing up as the reporter, and returns who is responsible for it together with a copy
 * of its content. A refusal at any of these steps comes before the database is changed.
 */
import { LENGTHS } from '#common/limits';
import { REASONS, type Reason } from '#common/people/reasons';
import type { Reported } from '#common/records/moderation';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { seenChat } from '../chats/access';
import { tellStaff } from '../duty/counts';
import { readablePost } from '../feed/records';
import { seenMessage } from '../messages/access';
import type { UserRow } from '../people/tables';
import type { ReportRow } from './tables';

type Target = Pick<ReportRow, 'about_id' | 'chat_id' | 'snapshot'>;

/** What can be reported, with a copy of how the reporter sees it. Refuses what they can't see. */
const TARGETS: Record<Reported, (service: Service, id: number, me: UserRow) => Target> = {
  user({ db }, id) {
    const { name, username, bio } = db.get('users', id) ?? refuse(404, 'Пользователь не найден');
    return { about_id: id, snapshot: { name, username, bio } };
  },
  chat(service, id, me) {
    const { title, description } = seenChat(service, id, me).chat;
    // `|| undefined` leaves the field out when no owner is found, so that 0 is never stored as a
    // person's id.
    const about_id = service.db.number`SELECT user_id FROM members WHERE chat_id = ${id} AND role = 'owner'`;
    return { about_id: about_id || undefined, chat_id: id, snapshot: { title, description } };
  },
  message(service, id, me) {
    const { message, chat } = seenMessage(service, id, me);
    const { sender_id, text, type, media, import_id, author_id, forward_from } = message;
    const said = { chat: chat.title || undefined, text, type, media };
    // Whoever sent a forwarded message answers for it. The name it was forwarded from is only kept
    // in the snapshot.
    if (!import_id) return { about_id: sender_id, chat_id: chat.id, snapshot: { ...said, from: forward_from?.name } };
    const { db } = service;
    // An imported author who has no row of their own here is named by the user in `sender_id`.
    const from = (db.get('import_authors', author_id) ?? db.get('users', sender_id))?.name;
    // Whoever has imported a message is responsible for it.
    return { about_id: db.get('imports', import_id)?.user_id, chat_id: chat.id, snapshot: { ...said, from, imported: true } };
  },
  post(service, id, me) {
    const { user_id, text, media, source_id } = readablePost(service, id, me.id);
    const source = service.db.get('chats', service.db.get('messages', source_id)?.chat_id);
    return { about_id: user_id, snapshot: { text, media, from: source?.title } };
  },
};

/** Sends a report to the staff. */
export function report(service: Service, me: UserRow, wanted: Pick<ReportRow, 'kind' | 'target_id' | 'reason' | 'comment'>): void {
  const { db } = service;
  const { kind, target_id, reason, comment } = wanted;
  const target = TARGETS[kind](service, target_id, me);
  // This covers more than one's own profile: `about_id` is also the sender of a message, the
  // author of a post, the owner of a chat or whoever imported the message.
  if (target.about_id === me.id) refuse(400, 'На себя пожаловаться нельзя');
  // A new report replaces an open one about the same thing, with a newer copy of it.
  const known = db.one<ReportRow>`
    SELECT * FROM reports WHERE user_id = ${me.id} AND kind = ${kind} AND target_id = ${target_id} AND status = 'open'`;
  // `created_at` isn't passed, so the row keeps the time of the first report.
  if (known) db.change('reports', known, { reason, comment, ...target });
  else db.add('reports', { user_id: me.id, ...wanted, ...target, created_at: Date.now(), status: 'open' });
  // A replaced report was already announced when it was added.
  if (!known) tellStaff(service, 'report');
}

export function reports(service: Service): void {
  service.routes.on('POST /api/reports', ({ me, body }) => {
    const kind = check.oneOf(body.kind, ['message', 'post', 'user', 'chat'], 'Жалоба');
    const target_id = check.id(body.id, 'Жалоба');
    const reason = check.oneOf(body.reason, Object.keys(REASONS) as Reason[], 'Причина');
    const comment = check.text(body.comment, 'Комментарий', LENGTHS.report);
    report(service, me, { kind, target_id, reason, comment });
  });
}

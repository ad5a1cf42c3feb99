/*
 * Lists the reports that a moderator may judge and carries out the decision on one. The condition
 * from judgedBy guards both routes, so a report hidden from the list can't be decided by its
 * number either. A decision runs the chosen measures first, stores their names in the report's
 * action, then writes the log and tells the staff. The stored names are read again later, to keep
 * a person from being warned twice about the same thing.
 */
import { REASONS } from '#common/people/reasons';
import type { AbuseReport } from '#common/records/admin';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { judgedBy, tellStaff } from '../duty/counts';
import { logForStaff } from '../duty/log';
import { pageOf } from '../duty/pages';
import { unpublish } from '../feed/posts';
import { erase } from '../messages/deleting';
import { numberNow } from '../messages/moving';
import { silence } from '../moderation/silences';
import type { ReportRow } from '../moderation/tables';
import { faceAt } from '../people/faces';
import type { UserRow } from '../people/tables';
import { writeFromSupport } from '../support/account';
import { ban } from './bans';

/**
 * The upper bound for mute_minutes, a year in minutes: 365 * 24 * 60 = 525 600.
 */
const LONGEST_MUTE = 365 * 24 * 60;
/**
 * Written into a report's action and searched for there by isWarned. With another word here,
 * warnings stored earlier would no longer be found.
 */
const WARNED = 'предупреждение';

/** Warns somebody by a notice, and by a message in case they are offline. */
function warn(service: Service, user: UserRow, reason: string): void {
  // An empty reason drops its whole sentence, since `reason && …` then yields the empty string.
  const text = `Модераторы вынесли вам предупреждение. ${reason && `Причина: ${reason}. `}Если это повторится, аккаунт могут заблокировать.`;
  writeFromSupport(service, user.id, text);
  service.realtime.send([user.id], 'notify', { kind: 'warning', text });
}

/** Deletes the reported message or post. False if it was gone already. */
function remove(service: Service, { kind, target_id }: ReportRow): boolean {
  const { db } = service;
  if (kind === 'post') {
    const found = db.get('posts', target_id);
    if (found) unpublish(service, found);
    return !!found;
  }
  // numberNow is asked first, so the lookup uses the number it gives for the reported one. Reports
  // on people or chats have no message, and the result is false.
  const message = kind === 'message' ? db.get('messages', numberNow(service, target_id)) : undefined;
  const chat = db.get('chats', message?.chat_id);
  if (message && chat) erase(service, chat, [message], { unlawful: true });
  return !!message;
}

/** Requests of moderators to decide reports. */
export function reports(service: Service): void {
  const { db, routes } = service;

  /** The group in which the author of a reported message can be silenced. */
  const groupOf = ({ kind, chat_id }: ReportRow): number | undefined =>
    kind === 'message' && db.get('chats', chat_id)?.type === 'group' ? chat_id : undefined;

  const reportOf = (report: ReportRow): AbuseReport => {
    const { id, kind, reason, comment, about_id, user_id, status, action, created_at } = report;
    // The media of an album is an object with items, which is flattened to the bare list below;
    // other media passes through as it is.
    const { media, ...snapshot } = report.snapshot as { type?: string; media?: { items?: object[] } };
    const target = faceAt(service, about_id);
    return {
      id,
      kind,
      comment,
      status,
      action,
      created_at,
      reason_text: REASONS[reason],
      target: target && { ...target, banned: !!db.get('account_bans', about_id) },
      reports_on_target: about_id ? db.number`SELECT count(*) FROM reports WHERE about_id = ${about_id}` : 0,
      reporter: faceAt(service, user_id),
      chat_id: groupOf(report),
      snapshot: { ...snapshot, media: snapshot.type === 'album' ? media?.items : media } as AbuseReport['snapshot'],
    };
  };

  routes.on('GET /api/admin/reports', ({ me, query }): AbuseReport[] => {
    const statuses = ['open', 'resolved', 'rejected'];
    return db.all<ReportRow>`SELECT * FROM reports WHERE ${judgedBy(service, me)} AND ${pageOf(query, statuses)}`.map(reportOf);
  });

  /** Whether the author was warned about this already: many people may report the same message. */
  const isWarned = ({ kind, target_id, about_id }: ReportRow): boolean =>
    (kind === 'message' || kind === 'post') &&
    !!db.number`
      SELECT 1 FROM reports
      WHERE about_id = ${about_id} AND kind = ${kind} AND target_id = ${target_id} AND instr(action, ${WARNED})`;

  /** Carries out what the moderator has chosen, and returns the results. */
  const act = (report: ReportRow, me: UserRow, body: Body): string[] => {
    // A missing field counts as 0, which means no silence.
    const minutes = check.number(String(body.mute_minutes ?? 0), 0, LONGEST_MUTE);
    // "Другое" is no reason that would help the person.
    const reason = report.reason === 'other' ? '' : REASONS[report.reason];
    const group = groupOf(report);
    const user = db.get('users', report.about_id);
    // An account that is gone gets no measure at all. A bot can be silenced or banned but not
    // warned, which is why `person` is kept apart from `there`.
    const there = user && !user.gone ? user : undefined;
    const person = there?.is_bot ? undefined : there;
    const done: string[] = [];
    // Each measure adds its name only if it took place, so a message deleted through an earlier
    // report leaves `done` without that entry.
    if (body.delete === true && remove(service, report)) done.push('удалено');
    if (body.warn === true && person && !isWarned(report)) {
      warn(service, person, reason);
      done.push(WARNED);
    }
    if (minutes && there && group) {
      silence(service, group, there.id, minutes, reason || undefined);
      done.push('запрет писать');
    }
    if (body.ban === true && there && !db.get('account_bans', there.id)) {
      ban(service, me, there, reason);
      done.push('блокировка');
    }
    return done;
  };

  routes.on('POST /api/admin/reports/:id', ({ me, id, body }) => {
    const resolved = check.oneOf(body.action, ['resolve', 'reject'], 'Решение') === 'resolve';
    const report =
      db.one<ReportRow>`SELECT * FROM reports WHERE id = ${id} AND ${judgedBy(service, me)}` ?? refuse(404, 'Жалоба не найдена');
    // A decision is final: a second one gets 409 with the action already taken, before any measure
    // runs.
    if (report.status !== 'open') refuse(409, `По этой жалобе уже есть решение: ${report.action}`);
    const done = resolved ? act(report, me, body) : [];
    const action = resolved ? done.join(', ') || 'без действий' : 'отклонена';
    // Stored after act, because isWarned looks through stored actions. "удалено, предупреждение"
    // here makes the next report on the same message skip the warning.
    db.change('reports', report, { status: resolved ? 'resolved' : 'rejected', action });
    logForStaff(db, resolved ? 'report_resolve' : 'report_reject', {
      by: me,
      target_id: report.about_id,
      details: [resolved ? action : ''],
    });
    tellStaff(service, 'report');
    return { done };
  });
}

import { LENGTHS, MOST_OF } from '#common/limits';
import type { BugReport, BugReports, BugStatus } from '#common/records/admin';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { tellStaff } from '../duty/counts';
import { pageOf } from '../duty/pages';
import { faceAt } from '../people/faces';
import { uploaded } from '../uploads/files';
import { writeFromSupport } from './account';

export interface BugRow extends Omit<BugReport, 'user'> {
  user_id: number;
}

/** The news for the reporter when the status changes. */
const NEWS: Record<BugStatus, string> = {
  new: 'мы посмотрим на него ещё раз',
  work: 'уже работаем над ним',
  fixed: 'исправлено. Спасибо, что рассказали!',
  rejected: 'это не ошибка, так и задумано',
};
const STATUSES = Object.keys(NEWS) as BugStatus[];

/** Bug reports. */
export function bugs(service: Service): void {
  const { db, routes } = service;
  const find = (id: number): BugRow => db.get('bugs', id) ?? refuse(404, 'Такого сообщения уже нет');

  routes.keyed('POST /api/bugs', ({ me, body }) => {
    const { id } = db.add('bugs', {
      user_id: me.id,
      text: check.text(body.text, 'Описание ошибки', LENGTHS.bug, 10),
      images: check.list(body.images ?? [], 'Скриншоты', MOST_OF.shots).map((url) => uploaded(service, url).url),
      app_version: check.text(body.app_version, 'Версия', 50),
      device: check.text(body.device, 'Устройство', 200),
      created_at: Date.now(),
      status: 'new',
    });
    writeFromSupport(service, me.id, `Получили ваше сообщение об ошибке №${id}. Разберёмся и напишем сюда.`);
    tellStaff(service, 'bug');
    return { id };
  });

  routes.on('GET /api/admin/bugs', ({ query }): BugReports => {
    const rows = db.all<BugRow>`SELECT * FROM bugs WHERE ${pageOf(query, STATUSES)}`;
    const counts = db.all<{ status: BugStatus; n: number }>`SELECT status, count(*) AS n FROM bugs GROUP BY status`;
    const list = rows.map(({ user_id, ...bug }): BugReport => ({ ...bug, user: faceAt(service, user_id) }));
    return { list, counts: Object.fromEntries(counts.map(({ status, n }) => [status, n])) };
  });

  routes.on('POST /api/admin/bugs/:id', ({ id, body }) => {
    const bug = find(id);
    if ('reply' in body) {
      const reply = check.text(body.reply, 'Ответ', LENGTHS.reply, 1);
      if (reply === bug.reply) return;
      db.change('bugs', bug, { reply });
      writeFromSupport(service, bug.user_id, `Ответ на ваше сообщение об ошибке №${id}:\n${reply}`);
      tellStaff(service, 'bug');
      return;
    }
    const status = check.oneOf(body.status, STATUSES, 'Статус');
    if (status === bug.status) return;
    // If two of the staff decide at once, the reporter gets one answer.
    if ('was' in body && body.was !== bug.status) refuse(409, 'Это сообщение уже разобрал кто-то из команды');
    db.change('bugs', bug, { status });
    writeFromSupport(service, bug.user_id, `Ваше сообщение об ошибке №${id}: ${NEWS[status]}.`.replace(/([!?])\.$/, '$1'));
    tellStaff(service, 'bug');
  });

  routes.on('DELETE /api/admin/bugs/:id', ({ id }) => {
    find(id);
    db.delete('bugs', id);
    tellStaff(service, 'bug');
  });
}

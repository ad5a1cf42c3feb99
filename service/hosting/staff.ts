/*
 * Registers the admin routes for hosted bots: an overview of the projects with the settings, a
 * change of those settings, and the logs, stop and restart of one bot. The routes for a single bot
 * go through `known`, which finds the project and compares the caller's rank with the owner's
 * before anything is touched. The answers are built from live `Hosted` objects joined with
 * database rows, so they mix stored wishes with the state of the running process.
 */
import type { HostedProject, HostingLog, HostingState } from '#common/records/admin';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { logForStaff } from '../duty/log';
import { needAbove } from '../duty/roles';
import { changeSettings } from '../duty/settings';
import type { UserRow } from '../people/tables';
import type { Hosted } from './hosted';
import type { Hosting } from './hosting';
import { limitsOf } from './limits';

/** Requests of the staff about the running bots. */
export function staff(service: Service, hosting: Hosting): void {
  const { db, routes } = service;

  // Flattens a hosted bot into the record the admin page shows. Without a process, uptime and
  // memory are 0, and a missing owner row leaves `owner` undefined instead of failing.
  const shown = (hosted: Hosted): HostedProject => {
    const { bot, row, process, status, disk } = hosted;
    const owner = db.get('users', bot.owner_id);
    return {
      bot_id: bot.id,
      name: bot.name,
      username: bot.username,
      owner: owner && { id: owner.id, username: owner.username },
      entry: row.entry,
      status,
      enabled: !!row.wanted,
      error: row.error ?? '',
      uptime: process ? Date.now() - process.began : 0,
      mem: process?.memory ?? 0,
      disk,
      updates: hosted.updates,
      http: hosted.requests,
    };
  };

  // Builds the whole picture anew on each call: ids come from the table in ascending order,
  // `hosting.find` supplies the live object for each, and the disk total is the sum over these
  // projects.
  const state = (): HostingState => {
    const projects = db.values<number>`SELECT bot_id FROM bot_projects ORDER BY bot_id`.map((id) => shown(hosting.find(id)));
    const disk = projects.reduce((sum, project) => sum + project.disk, 0);
    return { enabled: hosting.enabled, running: hosting.running(), disk, isolated_net: false, settings: limitsOf(service), projects };
  };

  // The row is looked up first, so a bot without a project gives a 404 and never reaches
  // `hosting.find`. The rank check is skipped when the owner's row is gone, since there is nobody
  // to compare with.
  const known = (me: UserRow, id: number): Hosted => {
    const hosted = db.get('bot_projects', id) ? hosting.find(id) : refuse(404, 'У этого бота нет проекта');
    const owner = db.get('users', hosted.bot.owner_id);
    if (owner) needAbove(me, owner);
    return hosted;
  };

  routes.on('GET /api/admin/bothost', () => state());

  // A body with `enabled` in it changes that switch alone, and any limits sent along are ignored.
  // Without it, the short names of the request are mapped to the `host_` settings.
  routes.on('POST /api/admin/bothost', ({ me, body }) => {
    const { enabled, max, mem_mb, quota_mb, fetch_min, cpu_pct } = body;
    const limits = { host_max: max, host_mem_mb: mem_mb, host_quota_mb: quota_mb, host_fetch_min: fetch_min, host_cpu_pct: cpu_pct };
    changeSettings(service, me, 'settings', 'enabled' in body ? { host_enabled: enabled } : limits);
    // Left to `db.afterwards` rather than called here, so that hosting adapts to settings that are
    // already changed.
    db.afterwards(() => hosting.keepTo());
    // The function itself is handed back, not its result, so the list isn't built at this point.
    return state;
  });

  routes.on('POST /api/admin/bothost/:id/logs', ({ me, id }): HostingLog => ({ logs: known(me, id).logs }));

  // The rank check comes before the stop. The bot's own log gets a line its owner can read, while
  // the staff log records who did it.
  routes.on('POST /api/admin/bothost/:id/stop', ({ me, id }) => {
    const hosted = known(me, id);
    hosted.stop();
    db.afterwards(() => hosted.log([{ level: 'warn', text: 'Бот остановлен администратором' }]));
    logForStaff(db, 'bot_stop', { by: me, target_id: id });
    return state;
  });
  routes.on('POST /api/admin/bothost/:id/restart', ({ me, id }) => {
    known(me, id).start();
    logForStaff(db, 'bot_restart', { by: me, target_id: id });
    return state;
  });
}

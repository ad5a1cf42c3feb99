import { rmSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import type { Area, Service } from '../base/service';
import { awaited } from '../botapi/queue';
import type { UserRow } from '../people/tables';
import { Hosting } from './hosting';
import { requests } from './requests';
import { seedProject } from './seed';
import { sites } from './sites';
import { staff } from './staff';
import { steps } from './tables';

/** Runs the scripts of people's bots, each in a process of its own. */

/**
 * After a start of the service, bots begin after so many ms, since people come first. Those with waiting updates begin after
 * `SHORT_REST`. Writing to a bot starts it at once.
 */
const REST = 60_000;
const SHORT_REST = 1000;
async function begin(service: Service, hosting: Hosting): Promise<void> {
  const { signal } = service;
  await pause(SHORT_REST, undefined, { signal, ref: false });
  await hosting.wake(awaited(service));
  await pause(REST, undefined, { signal, ref: false });
  await hosting.wakeAll();
}

function start(service: Service): void {
  const { db, events, signal } = service;
  const hosting = new Hosting(service);
  requests(service, hosting);
  sites(service, hosting);
  staff(service, hosting);

  events.on('bot update', (told) => {
    const project = db.get('bot_projects', told.bot.id);
    if (!project?.wanted || !hosting.enabled) return;
    told.handOn = () => hosting.find(told.bot.id).deliver();
  });

  events.on('bot record', ({ record, bot }) => {
    if (!db.get('bot_projects', bot.id)?.site) return;
    const { project, siteUrl } = hosting.find(bot.id);
    if (project.has('public/index.html')) record.site = siteUrl;
  });

  // Bots of a banned person stop, and start again when the ban ends.
  events.on('banned', () => db.afterwards(() => hosting.keepTo()));

  // Environment variables may be secrets of the former owner.
  events.on('bot given', ({ id }) => {
    if (!db.get('bot_projects', id)) return;
    const hosted = hosting.find(id);
    hosted.change({ env: undefined, wanted: false });
    db.afterwards(() => hosted.clear());
  });

  events.on('leaving', ({ id }: UserRow) => {
    if (!db.get('bot_projects', id)) return;
    const hosted = hosting.find(id);
    const { folder } = hosted;
    db.delete('bot_projects', id);
    db.run`DELETE FROM bot_storage WHERE bot_id = ${id}`;
    db.afterwards(() => {
      hosting.forget(id);
      rmSync(folder, { recursive: true, force: true });
    });
  });

  events.on('ending', (waits) => void waits.push(hosting.end()));
  begin(service, hosting).catch((error) => {
    if (!signal.aborted) service.print(`Bots: ${error.stack}`);
  });
}

export default {
  sealed: { table: 'bot_projects', column: 'env', renew: (db) => db.run`UPDATE bot_projects SET env = NULL` },
  needs: ['botapi', 'staff'],
  steps,
  start,
  seed: seedProject,
} satisfies Area;

import type { AppRelease, DesktopRelease } from '#common/records/releases';
import type { Command } from '../base/commands';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { publish, publishing } from './publishing';

/** The newest programs for phones and computers. Those that are installed ask whether they are the newest. */

interface ReleaseRow {
  program: 'phone' | 'computer';
  record: AppRelease | DesktopRelease;
}

declare module '../base/database' {
  interface Tables {
    releases: ReleaseRow;
  }
}

const steps: Step[] = ['CREATE TABLE releases (program TEXT PRIMARY KEY, record JSON NOT NULL) WITHOUT ROWID'];

/** Who isn't signed in is to be told as well: an old program may not manage to. */
function start(service: Service): void {
  const { db, routes } = service;
  publishing(service);
  routes.open('GET /api/app/latest', () => db.get('releases', 'phone')?.record ?? {});
  routes.open('GET /api/app/desktop', () => db.get('releases', 'computer')?.record ?? {});
}

function release(service: Service, version: string, more: string[], mandatory: boolean): string {
  if (!/^\d+\.\d+\.\d+$/.test(version)) return 'Which version? Three numbers with dots between them';
  // Only the build of a phone's program has a number of its own.
  const build = /^\d+$/.test(more[0] ?? '') ? Number(more.shift()) : 0;
  const about = { changelog: more.join(' '), mandatory, size: 0 };
  if (build) publish(service, { version_name: version, version_code: build, url: '/download', ...about });
  else publish(service, { version, url: '/download/windows', ...about });
  return `${build ? 'Phones' : 'Computers'} hear of version ${version}`;
}

/** Whoever runs the service publishes here. There is no program behind the address, only a page that says so. */
const commands: Record<string, Command> = {
  release: {
    usage: 'release 3.8.0 58',
    about: 'offers phones build 58, or without a build computers a new program; more words tell what is new',
    run: (service, version, ...more) => release(service, version, more, false),
  },
  require: {
    usage: 'require 3.8.0 58',
    about: 'the same, and nobody goes on without it',
    run: (service, version, ...more) => release(service, version, more, true),
  },
};

export default { steps, start, commands } satisfies Area;

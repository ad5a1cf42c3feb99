import type { AppRelease, DesktopRelease } from '#common/records/releases';
import type { Command } from '../base/commands';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { publish, publishing } from './publishing';

/** The newest releases of the apps, which ask for them at their start. */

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

/** The requests need no token: an old app may not be able to sign in. */
function start(service: Service): void {
  const { db, routes } = service;
  publishing(service);
  routes.open('GET /api/app/latest', () => db.get('releases', 'phone')?.record ?? {});
  routes.open('GET /api/app/desktop', () => db.get('releases', 'computer')?.record ?? {});
}

function release(service: Service, version: string, more: string[], mandatory: boolean): string {
  if (!/^\d+\.\d+\.\d+$/.test(version)) return 'Which version? Three numbers with dots between them';
  // Only releases for phones have a build number.
  const build = /^\d+$/.test(more[0] ?? '') ? Number(more.shift()) : 0;
  const about = { changelog: more.join(' '), mandatory, size: 0 };
  if (build) publish(service, { version_name: version, version_code: build, url: '/download', ...about });
  else publish(service, { version, url: '/download/windows', ...about });
  return `${build ? 'Phones' : 'Computers'} hear of version ${version}`;
}

/** Announces a release from the console. There is no file, only a page that says so. */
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

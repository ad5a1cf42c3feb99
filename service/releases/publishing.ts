/*
 * Checks uploaded programs, stores the newest release for phones and for computers, and tells
 * connected devices. A phone's version is read from the package itself, while a computer's comes
 * from the request. Both ways end in `publish`, which the console commands use, too. Requests that
 * publish or withdraw also leave an entry in the staff log.
 */
import { closeSync, openSync, readSync } from 'node:fs';
import { join } from 'node:path';
import { LENGTHS } from '#common/limits';
import type { AppRelease, DesktopRelease } from '#common/records/releases';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { logForStaff } from '../duty/log';
import { Archive } from '../importer/archive';
import { uploaded, uploadFolder } from '../uploads/files';
import { type PackageInfo, versionIn } from './package';

/** Publishes a release. Older apps are told to update. */
export function publish({ db, realtime }: Service, record: AppRelease | DesktopRelease): void {
  // Only the stored record has the date. Phones receive the record as it was passed in, computers
  // an empty event.
  const dated = { ...record, created_at: Date.now() };
  if ('version_code' in record) {
    db.put('releases', { program: 'phone', record: dated });
    realtime.send(realtime.connected(), 'app_update', record);
  } else {
    db.put('releases', { program: 'computer', record: dated });
    realtime.send(realtime.connected(), 'desktop_update', {});
  }
}

/**
 * Just the fields that name a version, so that `named` takes stored records as well as values that
 * were only now read.
 */
type Version = Pick<AppRelease, 'version_name' | 'version_code'> | Pick<DesktopRelease, 'version'>;
const named = (release: Version): string =>
  'version' in release ? `Windows ${release.version}` : `Android ${release.version_name} (${release.version_code})`;

/**
 * Lets `1.9.0` and `10.0.12` through, but not `1.9` or `1.9.0-beta`.
 */
const NUMBERS = /^\d+\.\d+\.\d+$/;
/** The longest manifest. A larger one can't be real. */
const LARGEST = 32 * 1024 * 1024;

/**
 * Reads build and version name from an APK, or refuses the file.
 */
async function packageInfo(file: string): Promise<PackageInfo> {
  const archive = await Archive.open(file);
  const contentOf = async (path: string): Promise<Buffer | undefined> => {
    const entry = archive.entries.get(path);
    // The size is compared before the content is unpacked. An oversized manifest counts as absent
    // and is refused; an oversized resource table only means that a name which refers to it stays
    // empty.
    return entry && entry.size <= LARGEST ? archive.whole(entry) : undefined;
  };
  const manifest = await contentOf('AndroidManifest.xml');
  if (!manifest) refuse(400, 'Это не APK: в файле нет AndroidManifest.xml');
  try {
    // Offsets come from the file, so a damaged one can point outside the buffer, and reading there
    // throws a RangeError. That and a build number of zero both lead to the refusal at the end.
    const info = versionIn(manifest, await contentOf('resources.arsc'));
    if (info.version_code) return info;
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
  }
  return refuse(400, 'Не удалось прочитать версию из APK');
}

/** Whether a file begins like a Windows program or an archive. */
function isProgram(file: string): boolean {
  // The buffer starts as zeros, so a file shorter than two bytes matches neither beginning.
  const [handle, begin] = [openSync(file, 'r'), Buffer.alloc(2)];
  readSync(handle, begin);
  closeSync(handle);
  return ['MZ', 'PK'].includes(begin.toString('latin1'));
}

/** Requests of administrators to publish and withdraw releases. */
export function publishing(service: Service): void {
  const { db, routes } = service;
  const fileOf = ({ url }: Body): string => join(uploadFolder(service), uploaded(service, url).file.id);
  const about = (body: Body) => {
    const { url, file } = uploaded(service, body.url);
    if (file.virus) refuse(400, 'В этом файле вирус');
    return {
      url,
      size: file.size,
      changelog: check.text(body.changelog, 'Что нового', LENGTHS.changelog),
      mandatory: check.flag(body.mandatory, 'Обязательное'),
    };
  };

  // Publishes nothing: it only answers with the version found in the package.
  routes.async('POST /api/admin/apk-info', async ({ body }) => {
    return packageInfo(fileOf(body));
  });
  // Every device would install this, so the file's content is checked, not its name.
  routes.async(
    'POST /api/admin/app-release',
    async ({ body }) => {
      // The result is handed to the next function as its second argument.
      return packageInfo(fileOf(body));
    },
    ({ me, body }, { version_code, version_name: own }) => {
      // The name in the package wins over the one in the request, which is read only if the
      // package gave none.
      const version_name = own || check.text(body.version_name, 'Версия', LENGTHS.version, 1);
      // `about` runs before `publish` is entered, so a virus or a wrong changelog refuses the
      // request while the previous release still stands.
      publish(service, { version_name, version_code, ...about(body) });
      logForStaff(db, 'release', { by: me, details: [named({ version_name, version_code })] });
    },
  );
  routes.on('POST /api/admin/desktop-release', ({ me, body }) => {
    // Only the first two bytes are looked at, and they hold no version, so the administrator has
    // to state it.
    if (!isProgram(fileOf(body))) refuse(400, 'Это не установщик для Windows');
    const version = check.text(body.version, 'Версия', LENGTHS.version, 1);
    if (!NUMBERS.test(version)) refuse(400, 'Версия в формате 1.9.0');
    publish(service, { version, ...about(body) });
    logForStaff(db, 'release', { by: me, details: [named({ version })] });
  });
  for (const [path, program] of [
    ['app-release', 'phone'],
    ['desktop-release', 'computer'],
  ] as const)
    routes.on(`DELETE /api/admin/${path}`, ({ me }) => {
      // Read before the deletion, because the log names the version withdrawn. Without a release
      // the request succeeds and logs nothing.
      const taken = db.get('releases', program);
      if (!taken) return;
      db.delete('releases', program);
      logForStaff(db, 'release_undo', { by: me, details: [named(taken.record)] });
    });
}

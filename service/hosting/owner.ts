/*
 * Connects an owner's requests with the bot's project and its settings. `infoOf` gathers the state
 * for display from the hosted bot, its files and the service's limits, and changes nothing.
 * `settle` checks the fields of a request and passes them to `hosted`, and `moveFile` keeps the
 * main file's setting in step with the files. Unacceptable input ends in `refuse`, with a message
 * for the owner.
 */
import type { BotHostInfo } from '#common/records/studio';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { setting } from '../duty/settings';
import type { Hosted } from './hosted';
import { limitsOf, MB } from './limits';
import { under } from './paths';
import { SAMPLE, TEMPLATES } from './templates';

/** What an owner sees and changes of a project, in the studio and in its terminal. */

export function infoOf(service: Service, hosted: Hosted, site: string): BotHostInfo {
  // Limits are read anew for each call and converted from MB to bytes below, to match the units of
  // `usage`.
  const { mem_mb, quota_mb } = limitsOf(service);
  const { entry, site: shown, autorestart, deployed_at = null, error = '' } = hosted.row;
  const { process, project, status } = hosted;
  // A main file that is missing, is a folder or isn't readable as text gives an empty `code` and
  // `version` instead of a refusal, so the rest can still be shown.
  const { text: code = '', version = '' } = project.has(entry) && !project.isFolder(entry) ? project.read(entry) : {};
  return {
    status,
    error,
    logs: hosted.logs,
    hosting: setting(service, 'host_enabled'),
    entry,
    site: shown,
    autorestart,
    deployed_at,
    code,
    version,
    template: SAMPLE,
    stats: process ? { uptime: Date.now() - process.began, mem: process.memory, updates: hosted.updates, http: hosted.requests } : null,
    mem_limit: mem_mb * MB,
    usage: project.usage(),
    quota: quota_mb * MB,
    isolated_net: false,
    site_url: `${site}/b/${hosted.bot.username}/`,
    env_keys: Object.keys(hosted.env).sort(),
    templates: TEMPLATES,
  };
}

/** Changes settings of a bot's process. */
export function settle(hosted: Hosted, body: Body): void {
  // Fields that are absent from the body keep their current setting.
  const { project } = hosted;
  if ('site' in body) hosted.change({ site: check.flag(body.site, 'Сайт') });
  if ('autorestart' in body) hosted.change({ autorestart: check.flag(body.autorestart, 'Перезапуск') });
  if ('entry' in body) {
    // The tidied path is what gets stored, so `/src/../main.js` becomes `main.js`. `moveFile`
    // relies on this form when it compares paths.
    const entry = project.path(body.entry);
    if (!/\.c?js$/i.test(entry) || !project.has(entry)) refuse(400, 'Главный файл — это скрипт .js из проекта');
    hosted.change({ entry });
  }
  if ('env' in body) {
    // Collected here and handed over only after every name and value has passed, so one bad
    // variable leaves all of them unchanged.
    const env: Record<string, string | null> = {};
    for (const [name, value] of Object.entries(check.fields(body.env, 'Переменные'))) {
      if (!/^[a-z_]\w*$/i.test(name)) refuse(400, 'Имя: латиница, цифры и _');
      if (name.length > 64) refuse(400, 'Имя: не длиннее 64 символов');
      if (value !== null && typeof value !== 'string') refuse(400, `${name}: нужен текст`);
      // Null and the empty string have no length to check and pass as they are.
      if (value && value.length > 10_000) refuse(400, `${name}: не длиннее 10 000 символов`);
      env[name] = value;
    }
    // Merging counts a name once. With 99 variables stored, changing one and adding one makes 100,
    // which is still allowed; adding two is refused.
    if (Object.keys({ ...hosted.env, ...env }).length > 100) refuse(400, 'Переменных не может быть больше 100');
    hosted.setEnv(env);
  }
}

/** Moves a file or folder. If it contains the main file, that setting follows. */
export function moveFile({ project, row, change }: Hosted, path: unknown, to: unknown, from?: string): void {
  // The move comes first: if it is refused, the setting stays. `old` and `next` are full paths
  // from the root, even if the typed ones were relative to `from`.
  const { old, next } = project.move(path, to, from);
  // The rest of the path after the moved part is kept. Moving `src` to `lib` turns `src/main.js`
  // into `lib/main.js`. If the main file itself moves, the rest is empty and `next` is the new
  // entry. A folder `src2` isn't affected by moving `src`.
  if (under(row.entry, old)) change({ entry: next + row.entry.slice(old.length) });
}

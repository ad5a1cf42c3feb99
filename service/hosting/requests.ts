import { rm, writeFile } from 'node:fs/promises';
import { writeZip } from '../../www/app/office/zip/write';
import type { FileAnswer, ProjectListing } from '../../www/app/views/studio/types';
import { CORS, readBody, readBytes } from '../base/answers';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { sendFile, typeOf } from '../base/web';
import { ownBot } from '../bots/mine';
import { Archive } from '../importer/archive';
import type { UserRow } from '../people/tables';
import type { Hosted } from './hosted';
import type { Hosting } from './hosting';
import { limitsOf, MB } from './limits';
import { infoOf, moveFile, settle } from './owner';
import { filesOf, TEMPLATES } from './templates';
import { runLine } from './terminal';

/** A text is longer as JSON. */
const LONGEST_BODY = 12 * MB;

/** What the owners of bots do with their projects. */
export function requests(service: Service, hosting: Hosting): void {
  const { routes } = service;
  const own = (me: UserRow, id: number): Hosted => hosting.find(ownBot(service, id, me).id);

  routes.on('GET /api/mybots/:id/script', ({ me, id, request }) => infoOf(service, own(me, id), request));
  routes.stream('PUT /api/mybots/:id/script', async ({ me, id, request }) => {
    const { code } = await readBody(request, LONGEST_BODY);
    const hosted = own(me, id);
    hosted.project.write(hosted.row.entry, typeof code === 'string' ? code : refuse(400, 'Нужен текст скрипта'));
    return infoOf(service, hosted, request);
  });
  routes.async('POST /api/mybots/:id/script/start', async ({ me, id, request }) => {
    const hosted = own(me, id);
    hosted.start();
    return infoOf(service, hosted, request);
  });
  routes.async('POST /api/mybots/:id/script/stop', async ({ me, id, request }) => {
    const hosted = own(me, id);
    hosted.stop();
    return infoOf(service, hosted, request);
  });
  routes.on('POST /api/mybots/:id/script/settings', ({ me, id, body, request }) => {
    const hosted = own(me, id);
    settle(hosted, body);
    return infoOf(service, hosted, request);
  });
  routes.on('POST /api/mybots/:id/template', ({ me, id, body, request }) => {
    const hosted = own(me, id);
    hosted.project.takeIn(filesOf(check.oneOf(body.name, Object.keys(TEMPLATES), 'Шаблон')));
    hosted.change({ entry: 'main.js' });
    return infoOf(service, hosted, request);
  });

  routes.on('GET /api/mybots/:id/files', ({ me, id }): ProjectListing => {
    const { project, row } = own(me, id);
    return { files: project.files(), entry: row.entry, usage: project.usage(), quota: limitsOf(service).quota_mb * MB };
  });

  routes.async('GET /api/mybots/:id/file', async ({ me, id, query, request, response }): Promise<FileAnswer | undefined> => {
    const { project } = own(me, id);
    const path = project.file(query.get('path'));
    if (query.get('raw') !== '1') return project.read(path);
    await sendFile({ request, response }, project.at(path), { 'Content-Type': typeOf(path), 'Cache-Control': 'no-store' });
  });

  routes.stream('PUT /api/mybots/:id/file', async ({ me, id, request }) => {
    const { path, text } = await readBody(request, LONGEST_BODY);
    own(me, id).project.write(path, typeof text === 'string' ? text : refuse(400, 'Нужен текст файла'));
  });

  routes.stream('PUT /api/mybots/:id/upload', async ({ me, id, query, request }) => {
    const bytes = await readBytes(request, limitsOf(service).quota_mb * MB);
    own(me, id).project.write(query.get('path'), bytes);
  });

  routes.keyed('POST /api/mybots/:id/files/op', ({ me, id, body }) => {
    const hosted = own(me, id);
    const { project } = hosted;
    const { path, to } = body;
    const op = check.oneOf(body.op, ['rename', 'copy', 'delete', 'mkdir'], 'Действие');
    if (op === 'rename') moveFile(hosted, path, to);
    else if (op === 'copy') project.copy(path, to);
    else if (op === 'delete') project.remove(path);
    else project.makeFolder(path);
  });

  routes.async('POST /api/mybots/:id/term', async ({ me, id, body }) => {
    const hosted = own(me, id);
    return runLine(service, hosted, check.text(body.line, 'Команда', 20_000), body.cwd);
  });

  routes.async('GET /api/mybots/:id/export', async ({ me, id, response }) => {
    const { project } = own(me, id);
    const files = project.entries().filter(({ dir }) => !dir);
    const archive = await writeZip(
      files.map(({ path }) => [path, new Uint8Array(project.bytes(path))]),
      'application/zip',
    );
    const bytes = Buffer.from(await archive.arrayBuffer());
    response.writeHead(200, { ...CORS, 'Content-Type': 'application/zip', 'Content-Length': bytes.length, 'Cache-Control': 'no-store' });
    response.end(bytes);
  });

  routes.stream('PUT /api/mybots/:id/import', async ({ me, id, query, request }) => {
    const { folder, project } = own(me, id);
    const most = limitsOf(service).quota_mb * MB;
    const file = `${folder}.${secret(6)}.zip`;
    try {
      await writeFile(file, await readBytes(request, most));
      const archive = await Archive.open(file);
      const entries = [...archive.entries.values()];
      if (!entries.length) refuse(400, 'В архиве нет файлов');
      if (entries.reduce((sum, { size }) => sum + size, 0) > most) refuse(413, 'Проект из архива не помещается');
      const files = new Map<string, Buffer>();
      for (const entry of entries) files.set(project.path(entry.path), await archive.whole(entry));
      project.takeIn(files, query.get('replace') === '1');
      return { files: files.size };
    } finally {
      await rm(file, { force: true });
    }
  });
}

/*
 * Registers the routes through which an owner reads, edits, runs, exports and imports the project
 * of a bot. Handlers find the project through `own`, which ties the signed-in person to the bot in
 * the address, and many answer with the fresh state from `infoOf`. Routes that receive a body or
 * build an archive work in two steps: the first waits for the data, often in a temporary path from
 * `aside`, and the second looks the owner up again before it goes on. Turns for each person and an
 * allowance of uploaded bytes limit the load.
 */
import { createReadStream } from 'node:fs';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { pipeline } from 'node:stream';
import { crc32, createDeflateRaw } from 'node:zlib';
import { atMost } from '#common/atmost';
import { plural } from '#common/format';
import type { FileAnswer, ProjectListing } from '#common/records/studio';
import type { Packed } from '#common/zip/read';
import { writeZip } from '#common/zip/write';
import { Allowance } from '../base/allowance';
import { readBody } from '../base/answers';
import * as check from '../base/check';
import { asWork } from '../base/context';
import { ownOf } from '../base/own';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { Turns } from '../base/turns';
import { sendFile, typeOf } from '../base/web';
import { ownBot } from '../bots/mine';
import { Archive } from '../importer/archive';
import type { UserRow } from '../people/tables';
import { receiveBody } from '../uploads/receiving';
import { comingFor, MOST_FILES } from './disk';
import type { Hosted } from './hosted';
import type { Hosting } from './hosting';
import { limitsOf, MB } from './limits';
import { infoOf, moveFile, settle } from './owner';
import type { Lying } from './project';
import { filesOf, TEMPLATES } from './templates';
import { runLine } from './terminal';

/** The largest request with a text file, which is longer as JSON. */
const LONGEST_BODY = 12 * MB;

/** Bytes that each person can upload: 512 MB at once, then 2 MB a second. */
const broughtOf = ownOf(() => new Allowance<number>(512 * MB, 2 * MB));

/** Receives an uploaded file for a project. */
async function bring(service: Service, me: UserRow, request: IncomingMessage, file: string, most: number): Promise<number> {
  const brought = broughtOf(service);
  // Asks with 0 bytes, because the real size is known only after the body has arrived and is
  // charged then. Rounding up gives the message whole seconds: 0.2 becomes 1.
  const wait = Math.ceil(brought.wait(me.id, 0));
  if (wait) refuse(429, `Слишком много загрузок подряд. Продолжите через ${plural(wait, 'секунду', 'секунды', 'секунд')}`);
  const { size, virus } = await bringing.run(me.id, () => receiveBody(request, file, most));
  // Charged before the verdict on viruses is answered, so a refused file uses up the allowance
  // too.
  brought.take(me.id, size);
  return virus ? refuse(400, 'В файле вирус') : size;
}

/** How many uploads, archives and terminal commands each person can have at the same time. */
const bringing = new Turns(2, 50);
const packing = new Turns(1, 5);
const typing = new Turns(4, 50);
/** Projects are packed in memory, so only one at a time. */
const oneByOne = atMost(1);

/** Packs a file in pieces, in the form that archives need. */
async function packed(path: string): Promise<Packed> {
  // Both values grow while the parts flow through `counted`, so they are final only after the loop
  // below has ended.
  let [crc, size] = [0, 0];
  const counted = async function* (): AsyncGenerator<Buffer> {
    for await (const part of createReadStream(path) as AsyncIterable<Buffer>) {
      // Each call continues from the checksum of the parts before it, so the result is that of the
      // whole file.
      crc = crc32(part, crc);
      size += part.length;
      yield part;
    }
  };
  const parts: Buffer[] = [];
  // A failed read destroys the last stream with the error, which then leaves this loop as an
  // exception. So the callback that `pipeline` demands can stay empty.
  for await (const part of pipeline(counted, createDeflateRaw(), () => {})) parts.push(part);
  // Method 8 is deflate in the ZIP format. It needs the raw stream without a zlib header, while
  // `crc` and `size` describe the content before packing.
  return { method: 8, data: Buffer.concat(parts), crc, size };
}

/** Requests of owners about their projects. */
export function requests(service: Service, hosting: Hosting): void {
  const { realtime, routes } = service;
  const own = (me: UserRow, id: number): Hosted => hosting.find(ownBot(service, id, me).id);

  routes.on('GET /api/mybots/:id/script', ({ me, id, site }) => infoOf(service, own(me, id), site));
  const arrived = ({ me, id, request }: { me: UserRow; id: number; request: IncomingMessage }): Promise<Body> => {
    // Called only for its check, so that a stranger's request ends before its body is read.
    own(me, id);
    // Text saves share these turns with file uploads, so both count together for a person.
    return bringing.run(me.id, () => readBody(request, LONGEST_BODY));
  };
  routes.stream('PUT /api/mybots/:id/script', arrived, ({ me, id, site }, { code, version }) => {
    const hosted = own(me, id);
    // The JSON can hold anything as `code`, but `refuse` throws, so only strings reach `save`. An
    // empty script passes.
    hosted.project.save(hosted.row.entry, typeof code === 'string' ? code : refuse(400, 'Нужен текст скрипта'), version);
    return infoOf(service, hosted, site);
  });
  routes.on('POST /api/mybots/:id/script/start', ({ me, id, site }) => {
    const hosted = own(me, id);
    hosted.start();
    // Returned as a function, so the state is read when that is called and not at this point.
    return () => infoOf(service, hosted, site);
  });
  routes.on('POST /api/mybots/:id/script/stop', ({ me, id, site }) => {
    const hosted = own(me, id);
    hosted.stop();
    return () => infoOf(service, hosted, site);
  });
  routes.on('POST /api/mybots/:id/script/settings', ({ me, id, body, site }) => {
    const hosted = own(me, id);
    settle(hosted, body);
    return infoOf(service, hosted, site);
  });
  routes.on('POST /api/mybots/:id/template', ({ me, id, body, site }) => {
    const hosted = own(me, id);
    hosted.project.takeIn(filesOf(check.oneOf(body.name, Object.keys(TEMPLATES), 'Шаблон')));
    // The entry may have been another file before, so it is set to the template's once the files
    // are in.
    hosted.change({ entry: 'main.js' });
    return infoOf(service, hosted, site);
  });

  routes.on('GET /api/mybots/:id/files', ({ me, id }): ProjectListing => {
    const { project, row } = own(me, id);
    return { files: project.files(), entry: row.entry, usage: project.usage(), quota: limitsOf(service).quota_mb * MB };
  });

  routes.on('GET /api/mybots/:id/file', ({ me, id, query, request, response }): FileAnswer | (() => Promise<unknown>) => {
    const { project } = own(me, id);
    const path = project.file(query.get('path'));
    // Only `raw=1` sends the file itself. Any other value gives the answer for the editor.
    if (query.get('raw') !== '1') return project.read(path);
    return () => sendFile({ request, response }, project.at(path), { 'Content-Type': typeOf(path), 'Cache-Control': 'no-store' });
  });

  routes.stream('PUT /api/mybots/:id/file', arrived, ({ me, id }, { path, text, version }) => {
    const { project } = own(me, id);
    const saved = project.save(path, typeof text === 'string' ? text : refuse(400, 'Нужен текст файла'), version);
    // Tells the person's other open pages about the new version.
    realtime.send([me.id], 'bothost:file', { bot_id: id, path: project.path(path), version: saved });
    return { version: saved };
  });

  /** A temporary path for this request. What is left there afterwards is deleted. */
  const aside = (folder: string, response: ServerResponse): string => {
    const file = comingFor(folder, secret(6));
    // `close` comes after a finished answer as well as after a broken connection. `force` accepts
    // that the file may already be gone, and `recursive` is for the folder that an import unpacks
    // into.
    response.once('close', () => void rm(file, { force: true, recursive: true }).catch(() => {}));
    return file;
  };

  routes.stream(
    'PUT /api/mybots/:id/upload',
    async ({ me, id, query, request, response }): Promise<Lying> => {
      const { folder, project } = own(me, id);
      // Without the header, `Number(undefined)` is NaN and becomes 0. The received bytes are still
      // limited, as `room` is passed on to `bring`.
      const room = project.roomFor(query.get('path'), Number(request.headers['content-length']) || 0);
      const file = aside(folder, response);
      return { file, size: await bring(service, me, request, file, room) };
    },
    ({ me, id, query }, file) => void own(me, id).project.write(query.get('path'), file),
  );

  routes.keyed('POST /api/mybots/:id/files/op', ({ me, id, body }) => {
    const hosted = own(me, id);
    const { project } = hosted;
    const { path, to } = body;
    // After this check, the last `else` below can only mean `mkdir`.
    const op = check.oneOf(body.op, ['rename', 'copy', 'delete', 'mkdir'], 'Действие');
    if (op === 'rename') moveFile(hosted, path, to);
    else if (op === 'copy') project.copy(path, to);
    else if (op === 'delete') project.remove(path);
    else project.makeFolder(path);
  });

  routes.on('POST /api/mybots/:id/term', ({ me, id, body }) => {
    own(me, id);
    const line = check.text(body.line, 'Команда', 20_000);
    // Looked up again when the command runs: the bot may have another owner by then.
    return () => typing.run(me.id, () => asWork(() => runLine(service, own(me, id), line, body.cwd)));
  });

  routes.async(
    'GET /api/mybots/:id/export',
    async ({ me, id, response }) => {
      const { folder, project } = own(me, id);
      const file = aside(folder, response);
      // The person's turn is taken first, so several exports of one person don't crowd the queue
      // that everyone shares. Imports take the same turns.
      await packing.run(me.id, () =>
        oneByOne(async () => {
          const files: [string, Packed][] = [];
          // Folders are skipped, so empty ones are missing from the archive. The packed files all
          // stay in memory until it is written.
          for (const { path, dir } of project.entries()) if (!dir) files.push([path, await packed(project.at(path))]);
          await writeFile(file, (await writeZip(files, '')).stream());
        }),
      );
      return file;
    },
    ({ me, id, request, response }, file) => {
      // Packing may have waited long, so the owner is checked again before the file is sent.
      own(me, id);
      return () => sendFile({ request, response }, file, { 'Content-Type': 'application/zip', 'Cache-Control': 'no-store' });
    },
  );

  routes.stream(
    'PUT /api/mybots/:id/import',
    async ({ me, id, request, response }) => {
      const { folder, project } = own(me, id);
      const most = limitsOf(service).quota_mb * MB;
      const zip = aside(folder, response);
      await bring(service, me, request, zip, most);
      return packing.run(me.id, async () => {
        const archive = await Archive.open(zip);
        const entries = [...archive.entries.values()];
        if (!entries.length) refuse(400, 'В архиве нет файлов');
        if (entries.length > MOST_FILES) refuse(413, `В проекте не может быть больше ${MOST_FILES} файлов`);
        // Summed before anything is unpacked. With a quota of 50 MB, files of 30 and 25 MB are
        // refused here without a write.
        if (entries.reduce((sum, { size }) => sum + size, 0) > most) refuse(413, 'Проект из архива не помещается');
        const unpacked = aside(folder, response);
        await mkdir(unpacked);
        const files = new Map<string, Lying>();
        for (const [at, entry] of entries.entries()) {
          // Named by position, as 0, 1, 2, so names from the archive don't decide where the
          // temporary files lie. They go through `project.path` below.
          const file = join(unpacked, String(at));
          await writeFile(file, archive.read(entry));
          // If two entries come to the same path, the later one wins, and the count in the answer
          // has them as one.
          files.set(project.path(entry.path), { file, size: entry.size });
        }
        return files;
      });
    },
    ({ me, id, query }, files) => {
      own(me, id).project.takeIn(files, query.get('replace') === '1');
      return { files: files.size };
    },
  );
}

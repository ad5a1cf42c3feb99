import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { sendFile } from '../base/web';
import { uploadFolder } from './files';

/** The largest animation that clients draw (`media/animationtext.ts`). */
const LARGEST_ANIMATION = 8 * 1024 * 1024;

/**
 * What a browser shows or plays. Everything else, above all what it would run, is only for saving, whatever its sender called it.
 * "image/any+xml" is a page to some browsers.
 */
const SHOWN = /^(?:image|audio|video)\/(?!svg)[\w.-]+$/;

const encoded = (name: string): string => encodeURIComponent(name).replace(/['()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`);

/** Gives out the uploaded files to whoever knows their addresses. */
export function serving(service: Service): void {
  const { db, routes } = service;
  for (const method of ['GET', 'HEAD'] as const) {
    routes.openAsync(`${method} /uploads/:name`, async ({ name: id, query, request, response }) => {
      const { mime, name, user_id, hidden } = db.get('uploads', id) ?? refuse(404, 'Файла нет');
      if (hidden) refuse(404, 'Файла нет');
      // A drawing of a kilobyte can have a million million parts, and stops every page that shows it. Our own are fine.
      const safe = SHOWN.test(mime) || (!user_id && mime === 'image/svg+xml');
      const path = join(uploadFolder(service), id);
      // An animation for a browser that can't unpack one.
      if (extname(id) === '.tgs' && query.get('json') === '1') {
        const unpacked = await readFile(path)
          .then((file) => promisify(gunzip)(file, { maxOutputLength: LARGEST_ANIMATION }))
          .then((text) => JSON.parse(text.toString()))
          .catch(() => null);
        return unpacked ?? refuse(400, 'Анимация повреждена');
      }
      const sent = await sendFile({ request, response }, path, {
        'Content-Type': safe ? mime : 'application/octet-stream',
        'Content-Disposition': `${safe ? 'inline' : 'attachment'}; filename*=UTF-8''${encoded(name)}`,
        ...(!safe && { 'Content-Security-Policy': "default-src 'none'; sandbox" }),
        // What somebody deletes, or whoever signs out has seen, isn't shown again.
        'Cache-Control': 'private, no-cache',
      });
      if (!sent) refuse(404, 'Файла нет');
    });
  }
}

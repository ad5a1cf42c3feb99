import { extname, join } from 'node:path';
import { asWork } from '../base/context';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { Turns } from '../base/turns';
import { sendFile } from '../base/web';
import { uploadFolder } from './files';
import { ANIMATION, isAnimation } from './telling';

/**
 * What a browser shows or plays. Everything else, above all what it would run, is only for saving, whatever its sender called it.
 * "image/any+xml" is a page to some browsers.
 */
const SHOWN = /^(?:image|audio|video)\/(?!svg)[\w.-]+$/;

const encoded = (name: string): string => encodeURIComponent(name).replace(/['()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`);

/** Gives out the uploaded files to whoever knows their addresses. */
export function serving(service: Service): void {
  const { db, routes } = service;
  const looking = new Turns<'all'>(1, 50);
  /** Whether one that came before animations were looked at can be drawn. That is noted, so nobody can have it unpacked again and again. */
  const becomesAnimation = async (id: string): Promise<boolean> => {
    const file = db.get('uploads', id);
    if (!file || file.mime === ANIMATION || file.mime === 'application/octet-stream') return file?.mime === ANIMATION;
    const found = await isAnimation(join(uploadFolder(service), id));
    asWork(() => db.change('uploads', file, { mime: found ? ANIMATION : 'application/octet-stream' }));
    return found;
  };
  for (const method of ['GET', 'HEAD'] as const) {
    routes.openAsync(`${method} /uploads/:name`, async ({ name: id, query, request, response }) => {
      const { mime, name, user_id, hidden } = db.get('uploads', id) ?? refuse(404, 'Файла нет');
      if (hidden) refuse(404, 'Файла нет');
      // A drawing of a kilobyte can have a million million parts, and stops every page that shows it. Our own are fine.
      const safe = SHOWN.test(mime) || (!user_id && mime === 'image/svg+xml');
      const path = join(uploadFolder(service), id);
      // An animation for a page that can't unpack one: its browser does so on the way.
      if (extname(id) === '.tgs' && query.get('json') === '1') {
        if (user_id && mime !== ANIMATION && !(await looking.run('all', () => becomesAnimation(id)))) refuse(400, 'Анимация повреждена');
        await sendFile({ request, response }, path, {
          'Content-Type': 'application/json',
          'Content-Encoding': 'gzip',
          'Cache-Control': 'private, no-cache',
        });
        return;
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

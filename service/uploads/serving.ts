import { extname, join } from 'node:path';
import { asWork } from '../base/context';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { Turns } from '../base/turns';
import { sendFile } from '../base/web';
import { uploadFolder } from './files';
import { ANIMATION, isAnimation } from './telling';

/**
 * Types that browsers may show or play. All others can only be downloaded, so that an uploaded page never runs. Some browsers treat
 * "image/any+xml" as a page.
 */
const SHOWN = /^(?:image|audio|video)\/(?!svg)[\w.-]+$/;

const encoded = (name: string): string => encodeURIComponent(name).replace(/['()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`);

/** Serves uploaded files to everybody who knows their address. */
export function serving(service: Service): void {
  const { db, routes } = service;
  const looking = new Turns<'all'>(1, 50);
  /** Checks an animation from before animations were checked on upload. The result is stored, so that it is unpacked only once. */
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
      // An SVG of a kilobyte can have billions of shapes and block every page that shows it. Only the service's own are served as
      // pictures.
      const safe = SHOWN.test(mime) || (!user_id && mime === 'image/svg+xml');
      const path = join(uploadFolder(service), id);
      // With `json=1`, the browser unpacks the animation by `Content-Encoding`.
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
        // Deleted files, and those seen before signing out, must not show from the cache.
        'Cache-Control': 'private, no-cache',
      });
      if (!sent) refuse(404, 'Файла нет');
    });
  }
}

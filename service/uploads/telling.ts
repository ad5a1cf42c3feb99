import { readFile, stat } from 'node:fs/promises';
import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import { isDrawable, MOST_PIXELS } from '#common/pictures';
import { measure } from './measure';

const ANY = 'application/octet-stream';
/** The type of an animation that was unpacked when it came. */
export const ANIMATION = 'application/x-tgsticker';
/** The largest animation that clients draw (`media/animationtext.ts`), and the largest file that can hold one. */
const LARGEST_ANIMATION = 8 << 20;
const LARGEST_PACKED = 1 << 20;

/** Whether a picture that travels within something else, as an address in base64, can be drawn without harm. */
export function isHarmless(address: string): boolean {
  const [, bytes] = /^data:image\/(?!svg)[\w.+-]+;base64,([\w+/=]+)$/i.exec(address) ?? [];
  return !!bytes && isDrawable(Buffer.from(bytes, 'base64'));
}

/** Whether a file is an animation for stickers: a packed drawing of a bearable size. */
export async function isAnimation(path: string): Promise<boolean> {
  if ((await stat(path)).size > LARGEST_PACKED) return false;
  try {
    const text = await promisify(gunzip)(await readFile(path), { maxOutputLength: LARGEST_ANIMATION });
    return typeof JSON.parse(text.toString()) === 'object';
  } catch {
    return false;
  }
}

/** Signs that can't be seen. Those that turn the direction make "exe.pdf" of a program. */
const HIDDEN = /[\p{Cc}\u200b\u200e\u200f\u2028-\u202e\u2060-\u206f\ufeff\ufff9-\ufffb]/u;
/** Systems leave these out at the end, or show nothing there, and so does whoever looks for a program's ending. */
const EMPTY_END = /[\s.\p{Cf}\u115f\u1160\u2800\u3164\uffa0]+$/u;

/** A name as everybody reads it. */
export const plainName = (given: string): string =>
  [...given]
    .filter((sign) => !HIDDEN.test(sign))
    .slice(0, 200)
    .join('')
    .replace(EMPTY_END, '') || 'file';

/**
 * What a file is that came from outside, whoever brought it: a person, a bot, an archive. Its sender says so, but a few kilobytes
 * may draw a gigabyte. What can't be measured, or is too large, is a file and no picture or film.
 */
export async function described(path: string, { mime = '', virus, name = path }: { mime?: string; virus?: string; name?: string }) {
  const told = /^[\w.+-]+\/[\w.+-]+/.exec(mime.toLowerCase())?.[0] ?? ANY;
  if (virus) return { measured: {}, mime: told };
  if (/\.tgs$/i.test(name)) return { measured: {}, mime: (await isAnimation(path)) ? ANIMATION : ANY };
  const measured = await measure(path, told);
  const pixels = (measured.w ?? 0) * (measured.h ?? 0);
  const stops = /^(?:image|video)\//.test(told) && (!pixels || pixels > MOST_PIXELS);
  return { measured, mime: stops ? ANY : told, pixels: stops ? undefined : pixels || undefined };
}

import { readFile, stat } from 'node:fs/promises';
import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import { isDrawable, MOST_PIXELS } from '#common/pictures';
import { measure } from './measure';

const ANY = 'application/octet-stream';
/** The type of a sticker animation that was checked. */
export const ANIMATION = 'application/x-tgsticker';
/** The largest animation that clients draw (`media/animationtext.ts`), unpacked and packed. */
const LARGEST_ANIMATION = 8 << 20;
const LARGEST_PACKED = 1 << 20;

/** Whether a picture in a `data:` address is small enough to be drawn. */
export function isHarmless(address: string): boolean {
  const [, bytes] = /^data:image\/(?!svg)[\w.+-]+;base64,([\w+/=]+)$/i.exec(address) ?? [];
  return !!bytes && isDrawable(Buffer.from(bytes, 'base64'));
}

/**
 * Whether a file is an animation for stickers, and not too large once unpacked. It isn't parsed: everybody would wait for millions of
 * empty objects.
 */
export async function isAnimation(path: string): Promise<boolean> {
  if ((await stat(path)).size > LARGEST_PACKED) return false;
  try {
    const text = await promisify(gunzip)(await readFile(path), { maxOutputLength: LARGEST_ANIMATION });
    return /^\s*\{/.test(text.toString('latin1', 0, 100)) && text.includes('"layers"');
  } catch {
    return false;
  }
}

/** Invisible characters. Some change the reading direction and make a program look like "exe.pdf". */
const HIDDEN = /[\p{Cc}\u200b\u200e\u200f\u2028-\u202e\u2060-\u206f\ufeff\ufff9-\ufffb]/u;
/** Characters at the end of a name that systems drop or don't show, and that would hide a program's extension. */
const EMPTY_END = /[\s.\p{Cf}\u115f\u1160\u2800\u3164\uffa0]+$/u;

/** A file name without invisible characters. */
export const plainName = (given: string): string =>
  [...given]
    .filter((sign) => !HIDDEN.test(sign))
    .slice(0, 200)
    .join('')
    .replace(EMPTY_END, '') || 'file';

/**
 * Checks what an uploaded file really is, whoever brings it: a person, a bot or an archive. Pictures and videos that can't be
 * measured, or are too large to be drawn, get the type of an ordinary file.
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

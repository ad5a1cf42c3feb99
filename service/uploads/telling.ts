import { measure, pictureSize } from './measure';

/** Of phones' photos even the largest arrive smaller. */
const MOST_PIXELS = 50_000_000;
const ANY = 'application/octet-stream';

/** Whether a picture that travels within something else, as an address in base64, can be drawn without harm. */
export function isHarmless(address: string): boolean {
  const [, bytes] = /^data:image\/(?!svg)[\w.+-]+;base64,([\w+/=]+)$/i.exec(address) ?? [];
  const { w = 0, h = 0 } = pictureSize(Buffer.from(bytes ?? '', 'base64'));
  return !!bytes && w * h <= MOST_PIXELS;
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
 * may draw a gigabyte, or have a million million parts: who wants to send such a picture can do so as a file.
 */
export async function described(path: string, { mime = '', virus }: { mime?: string; virus?: string }) {
  const measured = virus ? {} : await measure(path);
  const { w = 0, h = 0 } = measured;
  const told = /^[\w.+-]+\/[\w.+-]+/.exec(mime.toLowerCase())?.[0] ?? ANY;
  const stops = told.startsWith('image/') && (told.startsWith('image/svg') || w * h > MOST_PIXELS);
  return { measured, mime: stops ? ANY : told };
}

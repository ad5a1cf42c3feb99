/** Paths in a project are relative to its root, with "/" between their parts. */

/** Names that some operating systems don't allow. */
const STRANGE = /[\p{Cc}\\:*?"<>|]|[\s.]$|^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)/iu;

const LONGEST = 400;

/** The limit of file systems counts bytes: a Russian letter has two. */
const LONGEST_NAME = 255;
const bytesOf = (text: string): number =>
  [...text].reduce((sum, sign) => sum + (sign < '\x80' ? 1 : sign < '\u0800' ? 2 : sign.length + 2), 0);

/** Whether a name in the path is too long for file systems. */
export const isLong = (path: string): boolean => path.split('/').some((name) => bytesOf(name) > LONGEST_NAME);

/** A path without slashes at its ends, "." and "..". Undefined if it isn't valid or leads out of the project. */
export function tidyPath(path: unknown, from = ''): string | undefined {
  if (typeof path !== 'string') return undefined;
  const parts: string[] = [];
  for (const part of `${path.startsWith('/') ? '' : from}/${path}`.normalize().split('/')) {
    if (!part || part === '.') continue;
    if (part === '..') {
      if (!parts.length) return undefined;
      parts.pop();
    } else if (STRANGE.test(part)) return undefined;
    else parts.push(part);
  }
  const found = parts.join('/');
  return found.length <= LONGEST && !isLong(found) ? found : undefined;
}

export const dirOf = (path: string): string => path.slice(0, Math.max(0, path.lastIndexOf('/')));

/** Whether a path is this folder or something in it. */
export const under = (path: string, folder: string): boolean => path === folder || path.startsWith(`${folder}/`);

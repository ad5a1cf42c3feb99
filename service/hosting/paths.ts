/** Paths in a project: parts with "/" between them, from its root. */

/** What no system takes as a name, or takes for something else than a name. */
const STRANGE = /[\p{Cc}\\:*?"<>|]|[\s.]$|^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)/iu;

const LONGEST = 400;

/** Systems count the bytes of a name: a Russian letter has two. */
const LONGEST_NAME = 255;
const bytesOf = (text: string): number =>
  [...text].reduce((sum, sign) => sum + (sign < '\x80' ? 1 : sign < '\u0800' ? 2 : sign.length + 2), 0);

/** Whether a name in the path is longer than systems take it. */
export const isLong = (path: string): boolean => path.split('/').some((name) => bytesOf(name) > LONGEST_NAME);

/** A path as it is kept: without the slashes around it, "." and "..". Nothing when it names nothing in the project. */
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

/** Whether a path is a folder, or lies in it. */
export const under = (path: string, folder: string): boolean => path === folder || path.startsWith(`${folder}/`);

/** The last part of a path. */
export const base = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

/** The folder of a path; empty at the top level. */
export const dirOf = (path: string): string => path.slice(0, Math.max(0, path.lastIndexOf('/')));

export const join = (folder: string, name: string): string => (folder ? `${folder}/${name}` : name);

/** Whether a path is `folder` itself or lies in it. */
export const isWithin = (path: string, folder: string): boolean => path === folder || path.startsWith(`${folder}/`);

/** Normalises a typed path. It can't lead out of the project. */
export function tidy(typed: string): string {
  const parts: string[] = [];
  for (const part of typed.split(/[/\\]/).map((each) => each.trim())) {
    if (part === '..') parts.pop();
    else if (part && part !== '.') parts.push(part);
  }
  return parts.join('/');
}

/** The suggested name for a copy. */
export function copyOf(path: string): string {
  const at = /\.[^./]*$/.exec(path)?.index ?? path.length;
  return `${path.slice(0, at)} copy${path.slice(at)}`;
}

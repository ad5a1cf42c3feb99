/** The last part of a path. */
export const base = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

/** The folder that a path is in; empty for the root. */
export const dirOf = (path: string): string => path.slice(0, Math.max(0, path.lastIndexOf('/')));

export const join = (folder: string, name: string): string => (folder ? `${folder}/${name}` : name);

/** Whether a path is that of a file or folder, or of something in it. */
export const isWithin = (path: string, folder: string): boolean => path === folder || path.startsWith(`${folder}/`);

/** A path as somebody types it, in the form in which the project knows it. Nothing leads out of the project. */
export function tidy(typed: string): string {
  const parts: string[] = [];
  for (const part of typed.split(/[/\\]/).map((each) => each.trim())) {
    if (part === '..') parts.pop();
    else if (part && part !== '.') parts.push(part);
  }
  return parts.join('/');
}

/** What the copy of a file or folder is called at first. */
export function copyOf(path: string): string {
  const at = /\.[^./]*$/.exec(path)?.index ?? path.length;
  return `${path.slice(0, at)} copy${path.slice(at)}`;
}

import type { ProjectFile } from '#common/records/studio';

export const CMDS =
  `help ls tree cd pwd cat head tail touch mkdir rm mv cp echo grep find wc du start stop restart status logs env entry kv api
  js template url clear history whoami date version`.split(/\s+/);

/** Completions for the last word of a line: commands for the first word, files and folders for others. */
export function completions(line: string, files: readonly ProjectFile[], cwd: string): string[] {
  const words = line.split(' ');
  const word = words.at(-1)!;
  if (words.length === 1) return CMDS.filter((command) => command.startsWith(word));
  const above = cwd && `${cwd}/`;
  return (
    files
      .filter(({ path }) => path.startsWith(above))
      .map(({ path, dir }) => path.slice(above.length) + (dir ? '/' : ''))
      // The content of a folder is offered only after the folder's name.
      .filter((path) => path.startsWith(word) && path !== word && !path.slice(word.length, -1).includes('/'))
  );
}

/** The line with its last word completed. A command gets a space after it. */
export function completed(line: string, found: string): string {
  const words = line.split(' ');
  return words.length === 1 ? `${found} ` : [...words.slice(0, -1), found].join(' ');
}

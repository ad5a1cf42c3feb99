import type { ProjectFile } from '#common/records/studio';

export const CMDS =
  `help ls tree cd pwd cat head tail touch mkdir rm mv cp echo grep find wc du start stop restart status logs env entry kv api
  js template url clear history whoami date version`.split(/\s+/);

/** What can stand in the place of the last word of a line: commands first, then what lies in the folder where one is. */
export function completions(line: string, files: readonly ProjectFile[], cwd: string): string[] {
  const words = line.split(' ');
  const word = words.at(-1)!;
  if (words.length === 1) return CMDS.filter((command) => command.startsWith(word));
  const above = cwd && `${cwd}/`;
  return (
    files
      .filter(({ path }) => path.startsWith(above))
      .map(({ path, dir }) => path.slice(above.length) + (dir ? '/' : ''))
      // What a folder holds comes once its own name stands there.
      .filter((path) => path.startsWith(word) && path !== word && !path.slice(word.length, -1).includes('/'))
  );
}

/** The line with its last word completed. After a command there is more to come. */
export function completed(line: string, found: string): string {
  const words = line.split(' ');
  return words.length === 1 ? `${found} ` : [...words.slice(0, -1), found].join(' ');
}

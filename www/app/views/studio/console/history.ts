import { lsPlain } from '#core/ls';

/** One history for all bots. */
const KEY = 'ds_hist';
const MOST = 100;

function stored(): string[] {
  const list = lsPlain.get<unknown>(KEY);
  return Array.isArray(list) ? list.filter((line) => typeof line === 'string').slice(0, MOST) : [];
}

/** The value of a variable may be a password: such a line is kept only while the studio is open. */
const isSecret = (line: string): boolean => /^\s*env\b[\s\S]*=/.test(line);

export interface History {
  /** The newest line first. */
  readonly lines: readonly string[];
  add(line: string): void;
  /** The line before the one that is shown, if there is one. */
  older(): string | undefined;
  /** The line after it; empty after the newest. */
  newer(): string;
}

/** The lines that were entered in the terminal, to be had again. */
export function history(): History {
  let lines = stored();
  let at = -1;
  return {
    get lines() {
      return lines;
    },
    add(line) {
      at = -1;
      lines = [line, ...lines.filter((other) => other !== line)].slice(0, MOST);
      lsPlain.set(
        KEY,
        lines.filter((other) => !isSecret(other)),
      );
    },
    older: () => (at < lines.length - 1 ? lines[++at] : undefined),
    newer() {
      at = Math.max(at - 1, -1);
      return lines[at] ?? '';
    },
  };
}

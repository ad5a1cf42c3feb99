import { lsPlain } from '#core/ls';

/** All bots share one history. */
const KEY = 'ds_hist';
const MOST = 100;

function stored(): string[] {
  const list = lsPlain.get<unknown>(KEY);
  return Array.isArray(list) ? list.filter((line) => typeof line === 'string').slice(0, MOST) : [];
}

/** Lines that set a variable may contain a password, so they aren't stored on the device. */
const isSecret = (line: string): boolean => /^\s*env\b[\s\S]*=/.test(line);

export interface History {
  /** Beginning with the newest line. */
  readonly lines: readonly string[];
  add(line: string): void;
  /** The previous line, if there is one. */
  older(): string | undefined;
  /** The next line; empty after the newest. */
  newer(): string;
}

/** The lines typed in the terminal, for the arrow keys. */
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

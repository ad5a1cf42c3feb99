/** A message of a written dialogue for the first data. */
export interface ScriptLine {
  /** Missing in service messages. */
  who?: string;
  text: string;
  at: number;
  /** The notes below the text, as `.react 👍 ilya`. */
  notes: { name: string; value: string }[];
}

const MINUTE = 60_000;

/** "6 19:30" is half past seven six days ago, "-45" is 45 minutes ago. */
function moment(text: string, now: number): number {
  const [days, hours, minutes] = text.split(/[ :]/).map(Number);
  if (days < 0) return now + days * MINUTE;
  const day = new Date(now);
  day.setDate(day.getDate() - days);
  return day.setHours(hours, minutes, 0, 0);
}

/**
 * Reads a written dialogue:
 *
 *     # 6 19:30            the time of the following messages
 *     anya: Who comes?     a message; an indented line continues its text
 *       .react 👍 ilya     a note for the message above
 *     -- Ilya joined       a service message
 */
export function readDialogue(script: string, now: number): ScriptLine[] {
  const lines: ScriptLine[] = [];
  let at = 0;
  for (const row of script.split(/\r?\n/)) {
    const last = lines.at(-1);
    const [, time] = /^# (.*)/.exec(row) ?? [];
    const [, who, said] = /^(\w+): ?(.*)/.exec(row) ?? [];
    const [, name, value] = /^ {2}\.(\w+) ?(.*)/.exec(row) ?? [];
    if (time) at = Math.max(moment(time, now), at + MINUTE);
    else if (who || row.startsWith('-- ')) {
      const text = who ? said : row.slice(3);
      // The time to read the last message and to type this one.
      at += 8000 + text.length * 350;
      lines.push({ who, text, at, notes: [] });
    } else if (!last) throw new Error(`A dialogue begins with who says it: ${row}`);
    else if (name === 'after') last.at = at += Number(value) * MINUTE;
    else if (name) last.notes.push({ name, value });
    else last.text += `\n${row.slice(2)}`;
  }
  return lines.map((line) => ({ ...line, text: line.text.trim() }));
}

/** One message of a written dialogue, before it has a place. */
export interface Line {
  /** Absent on service lines. */
  who?: string;
  text: string;
  at: number;
  /** What the line carries besides its text: a name and what follows it. */
  notes: { name: string; value: string }[];
}

const MINUTE = 60_000;

/** "6 19:30" is half past seven six days ago, "-45" three quarters of an hour ago. */
function moment(text: string, now: number): number {
  const [days, hours, minutes] = text.split(/[ :]/).map(Number);
  if (days < 0) return now + days * MINUTE;
  const day = new Date(now);
  day.setDate(day.getDate() - days);
  return day.setHours(hours, minutes, 0, 0);
}

/**
 * Reads a dialogue as people write it down:
 *
 *     # 6 19:30            when the following was said
 *     anya: Who comes?     who and what; an indented line goes on with the text
 *       .react 👍 ilya     what belongs to the message
 *     -- Ilya joined       a service line
 */
export function readDialogue(script: string, now: number): Line[] {
  const lines: Line[] = [];
  let at = 0;
  for (const row of script.split(/\r?\n/)) {
    const last = lines.at(-1);
    const [, time] = /^# (.*)/.exec(row) ?? [];
    const [, who, said] = /^(\w+): ?(.*)/.exec(row) ?? [];
    const [, name, value] = /^ {2}\.(\w+) ?(.*)/.exec(row) ?? [];
    if (time) at = Math.max(moment(time, now), at + MINUTE);
    else if (who || row.startsWith('-- ')) {
      const text = who ? said : row.slice(3);
      // As long as it takes to read the last one and to type this one.
      at += 8000 + text.length * 350;
      lines.push({ who, text, at, notes: [] });
    } else if (!last) throw new Error(`A dialogue begins with who says it: ${row}`);
    else if (name === 'after') last.at = at += Number(value) * MINUTE;
    else if (name) last.notes.push({ name, value });
    else last.text += `\n${row.slice(2)}`;
  }
  return lines.map((line) => ({ ...line, text: line.text.trim() }));
}

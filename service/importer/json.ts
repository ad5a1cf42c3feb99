import { refuse } from '../base/refusal';

type Path = (string | number)[];

/** A value in the document, with the keys and indexes that lead to it. */
export interface Found {
  path: Path;
  value: unknown;
}

/** Limits for the depth and length of values. Real exports stay far below. */
const DEEPEST = 60;
const LONGEST = 8 * 1024 * 1024;
const DAMAGED = 'Файл повреждён или сохранён не полностью. Экспортируйте чат ещё раз';

const code = (sign: string): number => sign.charCodeAt(0);
const [QUOTE, BACKSLASH, COMMA, COLON] = ['"', '\\', ',', ':'].map(code);
const [OPEN_LIST, CLOSE_LIST, OPEN_OBJECT, CLOSE_OBJECT] = ['[', ']', '{', '}'].map(code);
const SPACE = 0x20;

interface Level {
  list: boolean;
  /** The key or index of the next value. Undefined until a key is read. */
  key?: string | number;
}

/**
 * Parses a JSON document of any size in pieces. Returns all simple values, and the objects and lists for which `whole` is true in
 * one piece.
 */
export async function* jsonValues(source: AsyncIterable<Buffer>, whole: (path: Path) => boolean): AsyncGenerator<Found[]> {
  const levels: Level[] = [];
  /** The current value: its bytes so far, and how many objects and lists in it are still open. */
  let parts: Buffer[] = [];
  let [reading, text, escaped, open, length] = [false, false, false, 0, 0];
  let done = false;

  const path = (): Path => levels.map(({ key = '' }) => key);
  const found: Found[] = [];
  const finish = (last: Buffer) => {
    reading = false;
    const bytes = parts.length ? Buffer.concat([...parts, last]) : last;
    parts = [];
    length = 0;
    let value: unknown;
    try {
      value = JSON.parse(bytes.toString());
    } catch {
      refuse(400, DAMAGED);
    }
    const level = levels.at(-1);
    if (level && !level.list && level.key === undefined) level.key = String(value);
    else found.push({ path: path(), value });
  };

  for await (const bytes of source) {
    let start = 0;
    for (let at = 0; at < bytes.length; at++) {
      const sign = bytes[at];
      if (text) {
        if (escaped) escaped = false;
        else if (sign === BACKSLASH) escaped = true;
        else if (sign === QUOTE) {
          text = false;
          if (!open) finish(bytes.subarray(start, at + 1));
        }
        continue;
      }
      if (reading && open) {
        if (sign === QUOTE) text = true;
        else if (sign === OPEN_OBJECT || sign === OPEN_LIST) {
          if (++open > DEEPEST) refuse(400, DAMAGED);
        } else if ((sign === CLOSE_OBJECT || sign === CLOSE_LIST) && !--open) finish(bytes.subarray(start, at + 1));
        continue;
      }
      const ends = sign <= SPACE || sign === COMMA || sign === COLON || sign === CLOSE_OBJECT || sign === CLOSE_LIST;
      if (reading) {
        if (!ends) continue;
        finish(bytes.subarray(start, at));
      }
      const level = levels.at(-1);
      if (sign === COMMA && level) level.key = level.list ? (level.key as number) + 1 : undefined;
      else if (sign === CLOSE_OBJECT || sign === CLOSE_LIST) {
        if (levels.pop()?.list !== (sign === CLOSE_LIST)) refuse(400, DAMAGED);
        done = !levels.length;
      } else if (!ends && sign < 0x80) {
        const opens = sign === OPEN_OBJECT || sign === OPEN_LIST;
        if (!levels.length && (!opens || done)) refuse(400, DAMAGED);
        if (opens && !(levels.length && whole(path()))) {
          levels.push(sign === OPEN_LIST ? { list: true, key: 0 } : { list: false });
          if (levels.length > DEEPEST) refuse(400, DAMAGED);
          continue;
        }
        reading = true;
        start = at;
        text = sign === QUOTE;
        if (opens) open = 1;
      }
    }
    if (reading) {
      parts.push(bytes.subarray(start));
      length += bytes.length - start;
      if (length > LONGEST) refuse(400, DAMAGED);
    }
    if (found.length) yield found.splice(0);
  }
  if (!done) refuse(400, DAMAGED);
}

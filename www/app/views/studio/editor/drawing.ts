import { highlight, type Mark, type Stretch } from './highlight';

/** So many lines are also drawn above and below the visible ones. */
const BEYOND = 40;
/** A line with more tokens is probably generated code. It stays uncoloured, so that typing doesn't become slow. */
const MOST = 2000;

/** Splits the tokens into lines. */
function linesOf(stretches: readonly Stretch[]): Stretch[][] {
  const lines: Stretch[][] = [[]];
  for (const [text, mark] of stretches) {
    for (const [at, part] of text.split('\n').entries()) {
      if (at) lines.push([]);
      if (part) lines.at(-1)!.push([part, mark]);
    }
  }
  return lines;
}

const keyOf = (line: readonly Stretch[]): string => line.map(([text, mark]) => `${mark ?? '-'}${text}`).join('\n');

function marked(text: string, mark: Mark): HTMLElement {
  const part = document.createElement('i');
  part.className = mark;
  part.textContent = text;
  return part;
}

function rowOf(line: readonly Stretch[]): HTMLElement {
  const row = document.createElement('div');
  if (line.length > MOST) row.textContent = line.map(([text]) => text).join('');
  else row.append(...line.map(([text, mark]) => (mark ? marked(text, mark) : text)));
  return row;
}

function rowsOf(lines: readonly Stretch[][]): DocumentFragment {
  const rows = document.createDocumentFragment();
  rows.append(...lines.map(rowOf));
  return rows;
}

export interface Drawing {
  /** Draws the lines from `from` to `to` (exclusive) and some around them. */
  draw(path: string, text: string, starts: readonly number[], from: number, to: number): void;
  /** Whether scrolling has almost reached the end of the drawn lines. */
  ends(from: number, to: number): boolean;
  /** The distance of a column from the left edge of the text. */
  left(line: number, column: number): number;
}

/** Draws the coloured text and the line numbers. Unchanged lines are reused. */
export function drawing(layer: HTMLElement, numbers: HTMLElement): Drawing {
  let drawn: string[] = [];
  let first = 0;
  let count = 0;
  const last = () => first + drawn.length;

  const place = (from: number, to: number) => {
    numbers.textContent = Array.from({ length: to - from }, (_, at) => from + at + 1).join('\n');
    for (const part of [layer, numbers]) part.style.top = `${from}lh`;
  };

  return {
    draw(path, text, starts, from, to) {
      const top = Math.max(0, from - BEYOND);
      const end = Math.min(starts.length, to + BEYOND);
      // The last line's own "
      // " isn't part of the next line.
      const until = end < starts.length ? starts[end] - 1 : text.length;
      const lines = linesOf(highlight(path, text, starts[top], until));
      const keys = lines.map(keyOf);
      const shorter = Math.min(keys.length, drawn.length);
      let same = 0;
      while (same < shorter && keys[same] === drawn[same]) same++;
      let tail = 0;
      while (tail < shorter - same && keys.at(-1 - tail) === drawn.at(-1 - tail)) tail++;

      const before = drawn.length - tail;
      const next = layer.children[before] ?? null;
      for (let at = before - 1; at >= same; at--) layer.children[at].remove();
      layer.insertBefore(rowsOf(lines.slice(same, lines.length - tail)), next);
      if (top !== first || keys.length !== drawn.length) place(top, end);
      drawn = keys;
      first = top;
      count = starts.length;
    },
    left(line, column) {
      const row = layer.children[line - first];
      const letters = row && document.createTreeWalker(row, NodeFilter.SHOW_TEXT);
      let rest = column;
      while (letters?.nextNode()) {
        const part = letters.currentNode as Text;
        if (rest <= part.length) {
          const range = new Range();
          range.setStart(part, rest);
          return range.getBoundingClientRect().left - layer.getBoundingClientRect().left;
        }
        rest -= part.length;
      }
      return 0;
    },
    ends: (from, to) => (first > 0 && from - first < BEYOND / 2) || (last() < count && last() - to < BEYOND / 2),
  };
}

import { highlight, type Mark, type Stretch } from './highlight';

/** Lines are drawn as far as this beyond the window, so that scrolling meets them. */
const BEYOND = 40;
/** A line of more stretches than that was written by a program, and is drawn plain: nobody reads it, and typing there stays quick. */
const MOST = 2000;

/** The stretches of each line. */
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
  /** Draws the lines near the eye; `from` and `to` are the first one in the window and the one after the last. */
  draw(path: string, text: string, starts: readonly number[], from: number, to: number): void;
  /** Whether scrolling has come near the end of what is drawn. */
  ends(from: number, to: number): boolean;
  /** How far from the left edge of the text a place in a drawn line is. */
  left(line: number, column: number): number;
}

/** Draws a text in its colours, and the numbers of its lines. Only lines that differ from the last time are made anew. */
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
      // The last line break belongs to the line that it ends.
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

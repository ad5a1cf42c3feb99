/** With more comparisons than this, everything between the first and the last change counts as new. */
const MOST = 4_000_000;

/** Spaces of all kinds count as equal: browsers replace one by another while the user types. */
const BLANKS = new Set(['\u00a0', '\u2003', '\t']);
const plain = (text: string): string => (BLANKS.has(text) ? ' ' : text);

interface Word {
  text: string;
  from: number;
  length: number;
}

/** For each sign of the new text, the index of the same sign in the old one, or -1. */
export function compare(before: readonly string[], after: readonly string[]): number[] {
  const [old, now] = [before.map(plain), after.map(plain)];
  const found = now.map(() => -1);
  let start = 0;
  while (start < old.length && start < now.length && old[start] === now[start]) found[start] = start++;
  let end = 0;
  while (end < Math.min(old.length, now.length) - start && old.at(-1 - end) === now.at(-1 - end)) {
    end++;
    found[now.length - end] = old.length - end;
  }
  const [was, is] = [wordsOf(old, start, old.length - end), wordsOf(now, start, now.length - end)];
  if (was.length * is.length > MOST) return found;
  for (const [from, to] of common(was, is)) for (let i = 0; i < to.length; i++) found[to.from + i] = from.from + i;
  return found;
}

/** Groups letters into words. Every other sign stands alone. */
function wordsOf(signs: readonly string[], start: number, end: number): Word[] {
  const words: Word[] = [];
  let open = false;
  for (let at = start; at < end; at++) {
    const letter = /^[\p{L}\p{N}]$/u.test(signs[at]);
    const last = words.at(-1);
    if (letter && open && last) {
      last.text += signs[at];
      last.length++;
    } else words.push({ text: signs[at], from: at, length: 1 });
    open = letter;
  }
  return words;
}

/** The longest common subsequence of two lists of words. */
function common(was: readonly Word[], is: readonly Word[]): [Word, Word][] {
  const width = is.length + 1;
  const lengths = new Uint32Array((was.length + 1) * width);
  for (let i = was.length - 1; i >= 0; i--)
    for (let j = is.length - 1; j >= 0; j--)
      lengths[i * width + j] =
        was[i].text === is[j].text
          ? lengths[(i + 1) * width + j + 1] + 1
          : Math.max(lengths[(i + 1) * width + j], lengths[i * width + j + 1]);
  const pairs: [Word, Word][] = [];
  for (let i = 0, j = 0; i < was.length && j < is.length; )
    if (was[i].text === is[j].text) pairs.push([was[i++], is[j++]]);
    else if (lengths[(i + 1) * width + j] >= lengths[i * width + j + 1]) i++;
    else j++;
  return pairs;
}

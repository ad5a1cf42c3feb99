import { HELD, honestLabel, type Piece, setAside } from '#common/messages/links';
import { esc, type Html, none, trusted } from './html';

/* Finished pieces of markup wait in a list. In the text, their numbers stand for them, written in Unicode noncharacters. */
const MENTION = '\uFDD1';
const BLOCK = '\uFDDA';
const FIRST_DIGIT = 0xfde0;

/** Paired markers. In the text, two noncharacters from `FIRST_MARK` on replace each pair. */
const MARKS = [
  { pattern: /\*\*([^*\n]+)\*\*/g, open: '<b>', close: '</b>' },
  { pattern: /__([^_\n]+)__/g, open: '<i>', close: '</i>' },
  { pattern: /~~([^~\n]+)~~/g, open: '<s>', close: '</s>' },
  { pattern: /\|\|([^|\n]+)\|\|/g, open: '<span class="spoiler" data-spoiler>', close: '</span>' },
];
const FIRST_MARK = 0xfdd2;

/** Texts without any of these only need escaping. Most messages are such. */
const MARKED = /[`*_~|>@#\u{E0065}]|:\/\//u;

const EVERYONE = /(?<=^|[\s(])@(?:all|всех|все)(?![a-z\d_\u0400-\u04FF])/gi;
const USER = /(?<=^|[\s(])@([a-z]\w{3,31})/gi;
const TAG = /(?<=^|[\s(\uFDD1])#([\p{L}\d_]{2,64})/gu;
const COMMAND = /(?<=^|\s)\/\w{1,32}/g;
const QUOTE = /(?:(?<![^\n])&gt;[^\n]*\n?)+/g;
/**
 * A code block ends its line by itself, so the line break after it is dropped. Only here, since what follows must be found at the
 * beginning of a line.
 */
const WAITING = /\uFDD0([\uFDE0-\uFDE9]+)(?:\uFDD1|\uFDDA(?:\n|<br>)?)?|[\uFDD2-\uFDD9]/g;

const link = (address: string, label: string): string =>
  `<a href="${esc(address)}" data-ext="1" target="_blank" rel="noopener noreferrer">${esc(label)}</a>`;

const drawn = (piece: Piece): string => {
  if (piece.kind === 'link') return link(piece.address, honestLabel(piece.label, piece.address));
  if (piece.kind === 'emoji') return `<span class="cemoji" data-ce="${piece.id}">${piece.fallback}</span>`;
  if (piece.kind === 'code') return `<code class="mono" data-copy>${esc(piece.words)}</code>`;
  return `<pre class="code-block">${esc(piece.words.replace(/^\n+|\n+$/g, ''))}</pre>`;
};

/** The text of a message as markup. `commands` also marks the commands of a bot. */
export function richText(source: unknown, { commands = false } = {}): Html {
  let text = String(source ?? '');
  if (!text) return none;
  if (!MARKED.test(text) && !(commands && text.includes('/'))) return trusted(esc(text));

  const held: string[] = [];
  const hold = (markup: string, kind = ''): string => {
    const number = String(held.push(markup) - 1);
    return HELD + Array.from(number, (digit) => String.fromCharCode(FIRST_DIGIT + Number(digit))).join('') + kind;
  };

  text = setAside(text, (piece) => hold(drawn(piece), piece.kind === 'block' ? BLOCK : ''))
    .replace(EVERYONE, (found) => hold(`<span class="mention-all">${found}</span>`, MENTION))
    .replace(USER, (found, name: string) => hold(`<a href="#" data-mention="${name}">${found}</a>`, MENTION))
    .replace(TAG, (found, tag: string) =>
      /\p{L}/u.test(tag) ? hold(`<a href="#" class="hashtag" data-tag="${tag}">${found}</a>`) : found,
    );
  if (commands) text = text.replace(COMMAND, (found) => hold(`<span class="cmd" data-cmd="${found}">${found}</span>`));

  text = esc(text);
  MARKS.forEach(({ pattern }, i) => {
    const open = FIRST_MARK + 2 * i;
    text = text.replace(pattern, `${String.fromCharCode(open)}$1${String.fromCharCode(open + 1)}`);
  });
  text = text.replace(QUOTE, (lines) => {
    const quoted = lines.replace(/\n$/, '').split('\n');
    const inner = quoted.map((line) => line.replace(/^&gt;\s?/, '')).join('<br>');
    // A lone ">" is no quote.
    return inner ? `<blockquote>${inner}</blockquote>` : lines;
  });

  const open: typeof MARKS = [];
  return trusted(
    text.replace(WAITING, (sign, digits?: string) => {
      if (digits) return held[Number(Array.from(digits, (digit) => digit.charCodeAt(0) - FIRST_DIGIT).join(''))];
      const number = sign.charCodeAt(0) - FIRST_MARK;
      const mark = MARKS[number >> 1];
      if (number % 2 === 0) {
        open.push(mark);
        return mark.open;
      }
      // Markers may cross, elements may not: elements opened inside are closed with this one and opened again.
      const [, ...crossed] = open.splice(open.lastIndexOf(mark));
      open.push(...crossed);
      return [...crossed.toReversed().map((other) => other.close), mark.close, ...crossed.map((other) => other.open)].join('');
    }),
  );
}

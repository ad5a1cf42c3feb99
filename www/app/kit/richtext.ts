import { esc, type Html, none, trusted } from './html';

/*
 * Finished pieces wait in a list while the rest is marked up, and their numbers stand for them in the text. Those are
 * written in noncharacters, which no keyboard types; the ones that a hostile text brings along are removed first.
 */
const HELD = '\uFDD0';
const MENTION = '\uFDD1';
const BLOCK = '\uFDDA';
const FIRST_DIGIT = 0xfde0;
const RESERVED = /[\uFDD0-\uFDEF]/g;

/** Paired markers. In the text, two noncharacters from `FIRST_MARK` on take the place of each pair. */
const MARKS = [
  { sign: '**', pattern: /\*\*([^*\n]+)\*\*/g, open: '<b>', close: '</b>' },
  { sign: '__', pattern: /__([^_\n]+)__/g, open: '<i>', close: '</i>' },
  { sign: '~~', pattern: /~~([^~\n]+)~~/g, open: '<s>', close: '</s>' },
  { sign: '||', pattern: /\|\|([^|\n]+)\|\|/g, open: '<span class="spoiler" data-spoiler>', close: '</span>' },
];
const FIRST_MARK = 0xfdd2;

/** Whether anything but escaping is to be done. Most messages have nothing of it. */
const MARKED = /[`*_~|>@#\u{E0065}]|:\/\//u;

const CODE_BLOCK = /```(?:[a-z\d]{1,12}\n)?((?:(?!```)[\s\S])+)```/gi;
const CODE = /`([^`\n\uFDD0]{1,500})`/g;
const LABELLED = /\[([^\]\n\uFDD0]{1,200})\]\((https?:\/\/[^\s)\uFDD0]{3,500})\)/g;
/** The bound is above every emoji that there is: endless chains of them would stop the page for seconds. */
const CUSTOM_EMOJI =
  /(\p{Extended_Pictographic}(?:[\uFE0F\u{1F3FB}-\u{1F3FF}]|\u200D\p{Extended_Pictographic}){0,20})?\u{E0065}([\u{E0030}-\u{E0039}]{1,10})\u{E007F}/gu;
const ADDRESS = /https?:\/\/[^\s<\uFDD0]+/g;
const EVERYONE = /(?<=^|[\s(])@(?:all|всех|все)(?![a-z\d_\u0400-\u04FF])/gi;
const USER = /(?<=^|[\s(])@([a-z]\w{3,31})/gi;
const TAG = /(?<=^|[\s(\uFDD1])#([\p{L}\d_]{2,64})/gu;
const COMMAND = /(?<=^|\s)\/\w{1,32}/g;
const QUOTE = /(?:(?<![^\n])&gt;[^\n]*\n?)+/g;
/** A block ends its line by itself. The break after it stays until here: what follows has to stand at the start of a line. */
const WAITING = /\uFDD0([\uFDE0-\uFDE9]+)(?:\uFDD1|\uFDDA(?:\n|<br>)?)?|[\uFDD2-\uFDD9]/g;

const link = (address: string, label: string): string =>
  `<a href="${esc(address)}" data-ext="1" target="_blank" rel="noopener noreferrer">${esc(label)}</a>`;

/** Where an address ends: a mark of punctuation or the closing half of a marker around it is not part of it. */
function addressEnd(address: string, text: string, at: number): number {
  const before = text.slice(text.lastIndexOf('\n', at) + 1, at);
  let end = address.length;
  for (;;) {
    const marker = MARKS.find(({ sign }) => address.endsWith(sign, end) && before.includes(sign));
    if (marker) end -= 2;
    else if (/[.,:;"')\]!?]/.test(address[end - 1])) end--;
    else return end;
  }
}

/** The text of a message with its markup drawn. `commands` marks the commands of a bot. */
export function richText(source: unknown, { commands = false } = {}): Html {
  let text = String(source ?? '');
  if (!text) return none;
  if (!MARKED.test(text) && !(commands && text.includes('/'))) return trusted(esc(text));

  const held: string[] = [];
  const hold = (markup: string, kind = ''): string => {
    const number = String(held.push(markup) - 1);
    return HELD + Array.from(number, (digit) => String.fromCharCode(FIRST_DIGIT + Number(digit))).join('') + kind;
  };

  text = text
    .replace(RESERVED, '')
    .replace(CODE_BLOCK, (_, code: string) => hold(`<pre class="code-block">${esc(code.replace(/^\n+|\n+$/g, ''))}</pre>`, BLOCK))
    .replace(CODE, (_, code: string) => hold(`<code class="mono" data-copy>${esc(code)}</code>`))
    .replace(LABELLED, (_, label: string, address: string) => hold(link(address, label)))
    .replace(CUSTOM_EMOJI, (_, fallback: string | undefined, digits: string) => {
      const id = Array.from(digits, (digit) => (digit.codePointAt(0) as number) - 0xe0030).join('');
      return hold(`<span class="cemoji" data-ce="${id}">${fallback ?? '🙂'}</span>`);
    })
    .replace(ADDRESS, (found, at: number, whole: string) => {
      const end = addressEnd(found, whole, at);
      const address = found.slice(0, end);
      return /:\/\/./.test(address) ? hold(link(address, address)) + found.slice(end) : found;
    })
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
    // A lone ">" is a sign, not a quote of nothing.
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
      // Markers may cross, elements may not: what was opened inside closes with this one and opens again after it.
      const [, ...crossed] = open.splice(open.lastIndexOf(mark));
      open.push(...crossed);
      return [...crossed.toReversed().map((other) => other.close), mark.close, ...crossed.map((other) => other.open)].join('');
    }),
  );
}

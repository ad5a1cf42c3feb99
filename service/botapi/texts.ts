import { ADDRESS as LINK } from '#common/messages/links';
import * as check from '../base/check';
import type { Body } from '../base/routes';
import { textOf } from './values';

/**
 * Converts HTML and Markdown of bots into the markup of messages: `**`, `__`, `~~`, `||` and backticks. Unknown tags stay text. An
 * invisible character separates signs that would be markup by accident.
 */

const JOINER = '\u2060';

const MARKERS = new RegExp(`${LINK.source}|([*_~|])(?=\\1)|\\](?=\\()`, 'g');

/** A text in which nothing counts as markup. Links stay whole. */
const plain = (text: string): string => text.replace(MARKERS, (found) => (found.length > 1 ? found : found + JOINER));

/** The markup for each tag. An empty one has no effect. */
const MARKS: Record<string, string> = {
  b: '**',
  strong: '**',
  i: '__',
  em: '__',
  s: '~~',
  strike: '~~',
  del: '~~',
  'tg-spoiler': '||',
  u: '',
  ins: '',
  span: '',
  blockquote: '',
};

/** Tags whose content is converted as a whole. */
const WHOLE: Record<string, (words: string, address: string) => string> = {
  code: (words) => `\`${words.replace(/[`\n]+/g, ' ')}\``,
  pre: (words) => `\`\`\`\n${words.replaceAll('```', "'''")}\n\`\`\``,
  a: (words, address) => {
    const label = words.replace(/[\]\n]+/g, ' ').trim();
    const url = /^https?:/i.test(address) && URL.parse(address)?.href.replaceAll('(', '%28').replaceAll(')', '%29');
    // Only links into the web are kept.
    return url && label ? `[${label.slice(0, 200)}](${url})` : plain(words);
  },
};

const SIGNS: Record<string, string> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'", nbsp: '\u00a0' };

const unescaped = (text: string): string =>
  text.replace(/&(?:#(\d{1,7})|#x([\da-f]{1,6})|([a-z]{2,6}));/gi, (found, decimal, hex, name = '') => {
    const code = decimal ? Number(decimal) : Number.parseInt(hex, 16);
    if (code) return code <= 0x10ffff ? String.fromCodePoint(code) : found;
    return Object.hasOwn(SIGNS, name) ? SIGNS[name] : found;
  });

const DEEPEST = 20;
const TOKEN = /<(\/?)([a-z][a-z-]*)(\s[^<>]*)?>|[^<]+|</gi;
const ADDRESS = /href\s*=\s*(?:"([^"]*)"|'([^']*)'|(\S+))/i;

interface Tag {
  name: string;
  mark: string;
  /** Whether the opening markup is written. It waits for the first word, since an empty pair would show. */
  begun?: boolean;
}

/** Converts HTML. Tags may overlap, be unknown or stay open. */
export function fromHtml(source: string): string {
  const tags: Tag[] = [];
  let whole: { name: string; address: string; words: string } | null = null;
  let text = '';

  const write = (words: string) => {
    if (tags.some(({ name }) => name === 'blockquote') && (!text || text.endsWith('\n'))) text += '> ';
    for (const tag of tags) {
      if (!tag.begun) text += tag.mark;
      tag.begun = true;
    }
    text += words;
  };
  const end = (last: Tag[]) => {
    for (const tag of last.toReversed()) {
      if (tag.begun) text += tag.mark;
      tag.begun = false;
    }
  };
  const endWhole = () => {
    if (whole?.words) write(WHOLE[whole.name](whole.words, whole.address));
    whole = null;
  };

  for (const [found, slash, sent = '', attributes = ''] of source.matchAll(TOKEN)) {
    const name = sent.toLowerCase();
    const known = Object.hasOwn(MARKS, name) || Object.hasOwn(WHOLE, name);
    if (whole) {
      if (slash && name === whole.name) endWhole();
      else if (!known) whole.words += unescaped(found);
    } else if (!known) {
      // Markup can't go beyond the end of a line, so it is closed and opened again.
      unescaped(found)
        .split('\n')
        .forEach((line, at) => {
          if (at) end(tags);
          if (at) text += '\n';
          if (line) write(plain(line));
        });
    } else if (Object.hasOwn(WHOLE, name)) {
      const [, ...address] = ADDRESS.exec(attributes) ?? [];
      if (!slash) whole = { name, address: unescaped(address.find(Boolean) ?? ''), words: '' };
    } else if (!slash) {
      const mark = name === 'span' && attributes.includes('tg-spoiler') ? '||' : MARKS[name];
      // Bold within bold gets no second pair. Very deep nesting is ignored: each level costs time on every line.
      if (tags.length < DEEPEST) tags.push({ name, mark: tags.some((tag) => tag.mark === mark) ? '' : mark });
    } else {
      const at = tags.findLastIndex((tag) => tag.name === name);
      // Tags that were opened inside this one are closed with it, and opened again after it.
      if (at >= 0) end(tags.slice(at));
      if (at >= 0) tags.splice(at, 1);
    }
  }
  endWhole();
  end(tags);
  return text;
}

const MARKDOWN = new RegExp(
  [/```[\s\S]*?```|`[^`\n]+`|\]\([^)\s]{0,500}\)/, LINK, /\\([^\w\s])|(?<![*\w])\*([^*\n]+)\*(?![*\w])|(?<![_\w])_([^_\n]+)_(?![_\w])/]
    .map(({ source }) => source)
    .join('|'),
  'g',
);

/** Converts Markdown, also with single signs. A backslash escapes the next one. */
export const fromMarkdown = (source: string): string =>
  source.replace(MARKDOWN, (found, escaped?: string, bold?: string, italic?: string) => {
    if (escaped) return /[*_~|`\]]/.test(escaped) ? escaped + JOINER : escaped;
    return bold ? `**${bold}**` : italic ? `__${italic}__` : found;
  });

/** The text of a message in a call. */
export function wordsFrom(params: Body, field = 'text'): string {
  const text = check.text(params[field], 'Сообщение', 20_000);
  const mode = textOf(params.parse_mode).toLowerCase();
  if (params.html === true || mode === 'html') return fromHtml(text);
  return params.markdown === true || mode.startsWith('markdown') ? fromMarkdown(text) : text;
}

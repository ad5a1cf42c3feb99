/*
 * Classifies files by the ending of their name, which decides whether they open as text, how they
 * are coloured or previewed, and which icon and language label they get. Lists are searched from
 * the top, so the first matching pattern wins, and a name without a match gets a neutral label.
 */
import { base } from '../files/paths';

/** File types by name. */

const TEXT_RE = /\.(?:[cm]?js|json|txt|md|[ct]sv|html?|css|svg|xml|ya?ml|ini|env|log|sql|ts|example|gitignore)$/i;
/**
 * SVG is listed both here and among the text endings: it opens as text but carries the image icon.
 */
export const IMG_RE = /\.(?:png|jpe?g|gif|webp|svg|ico)$/i;
export const AUD_RE = /\.(?:mp3|ogg|wav|m4a)$/i;
export const VID_RE = /\.(?:mp4|webm|mov)$/i;
export const SCRIPT = /\.(?:[cm]?js|json|ts)$/i;
export const MARKUP = /\.(?:html?|svg|xml)$/i;

/** Whether a file is opened as text: by its ending, or because it has none. */
export const isText = (path: string): boolean => TEXT_RE.test(path) || !/\.\w+$/.test(base(path));

export interface FileMark {
  label: string;
  colour: string;
}

const MARKS: [kind: RegExp, label: string, colour: string][] = [
  [/\.(?:[cm]?js|ts)$/i, 'JS', '#f0c419'],
  [/\.json$/i, '{}', '#8bc34a'],
  [/\.html?$/i, '<>', '#ff7043'],
  [/\.css$/i, '#', '#42a5f5'],
  [/\.md$/i, 'M', '#90a4ae'],
  [IMG_RE, '▣', '#ab47bc'],
  [AUD_RE, '♪', '#26a69a'],
  [VID_RE, '♪', '#26a69a'],
];

/** The short label beside a file's name. */
export function fileIc(path: string): FileMark {
  const [, label, colour] = MARKS.find(([kind]) => kind.test(path)) ?? [null, '·', '#9e9e9e'];
  return { label, colour };
}

/**
 * Without the `i` flag, `a.js` is JavaScript but `APP.JS` falls back to the plain text label.
 */
const LANGUAGES: [kind: RegExp, label: string][] = [
  [/\.[cm]?js$/, 'JavaScript'],
  [/\.json$/, 'JSON'],
  [/\.html?$/, 'HTML'],
  [/\.css$/, 'CSS'],
];

export const languageOf = (path: string): string => LANGUAGES.find(([kind]) => kind.test(path))?.[1] ?? 'Текст';

import { clusters, graphemes } from './letters';
import { LABELLED } from './links';

/** Removes characters that change the reading direction: with them, "fdp.exe" shows as "exe.pdf". */
export const straight = (text: string): string => text.replace(/[\u202A-\u202E\u2066-\u2069]/g, '');

/** The text without markup, for previews and notifications. */
export function plainText(text: unknown): string {
  return straight(String(text ?? ''))
    .replace(/[\u{E0020}-\u{E007F}]/gu, '')
    .replace(/```[\s\S]*?```/g, '[код]')
    .replace(/\|\|[^|\n]+\|\|/g, '▒▒▒▒')
    .replace(/\*\*([^*\n]+)\*\*/g, '$1')
    .replace(/__([^_\n]+)__/g, '$1')
    .replace(/~~([^~\n]+)~~/g, '$1')
    .replace(/`([^`\n]+)`/g, '$1')
    .replace(LABELLED, '$1')
    .replace(/^>\s?/gm, '');
}

/** A text for comparing in searches: lower case, with "е" for "ё". */
export const folded = (text: string): string => text.toLowerCase().replaceAll('ё', 'е');

/** Whether a query is long enough for a search: a single letter would find nearly everything, a single emoji doesn't. */
export const isSearched = (query: string): boolean => query.length > 1 || emojiCount(query) > 0;

/** The number of emoji in a text that has nothing else, otherwise 0. */
export function emojiCount(text: string | null | undefined): number {
  if (!text || text.length > 40) return 0;
  if (!/^(?:\p{Extended_Pictographic}|\p{Emoji_Component}|\u200D|\uFE0F|\s)+$/u.test(text) || /^[\d#*\s]+$/.test(text)) return 0;
  return clusters ? graphemes(text).length : 1;
}

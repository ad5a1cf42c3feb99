import { clusters, graphemes } from './letters';
import { LABELLED } from './links';

/** The text without signs that turn the reading direction: with them, "fdp.exe" reads as "exe.pdf". */
export const straight = (text: string): string => text.replace(/[\u202A-\u202E\u2066-\u2069]/g, '');

/** The text without its markers, for previews and notifications. */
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

/** A text as searches compare it: in any letter case, and with "ё" or without, as people type it. */
export const folded = (text: string): string => text.toLowerCase().replaceAll('ё', 'е');

/** Whether messages are searched for these words: one letter stands in nearly all, one emoji doesn't. */
export const isSearched = (query: string): boolean => query.length > 1 || emojiCount(query) > 0;

/** How many emoji a text has when it has nothing else, otherwise 0. */
export function emojiCount(text: string | null | undefined): number {
  if (!text || text.length > 40) return 0;
  if (!/^(?:\p{Extended_Pictographic}|\p{Emoji_Component}|\u200D|\uFE0F|\s)+$/u.test(text) || /^[\d#*\s]+$/.test(text)) return 0;
  return clusters ? graphemes(text).length : 1;
}

import type { Message } from '#core/types';
import { bubbleOf } from '../feature';
import type { Body } from './frame';
import { inWords, unknown } from './text';

/** Media that open only under conditions: seen once, hidden until a tap, or still to be bought. */
const isGuarded = ({ media, price, unlocked }: Message): boolean =>
  !!media &&
  (!!media.once ||
    !!media.spoiler ||
    !!media.items?.some((item) => 'spoiler' in item && item.spoiler) ||
    (!!price && !!media.locked && !unlocked));

export const bodyOf = (message: Message): Body => (isGuarded(message) ? inWords : (bubbleOf(message.type) ?? unknown));

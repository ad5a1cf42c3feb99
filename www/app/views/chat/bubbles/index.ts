import './bubbles.css';
import { filesOf } from '#core/kinds';
import type { Message } from '#core/types';
import { bubbleOf } from '../feature';
import type { Body } from './frame';
import { inWords, unknown } from './text';

/** Media that open only under conditions: seen once, hidden until a tap, or still to be bought. */
function isGuarded(message: Message): boolean {
  const { once, spoiler, locked, items } = filesOf(message);
  return !!once || !!spoiler || !!items?.some((item) => item.spoiler) || (!!message.price && !!locked && !message.unlocked);
}

export const bodyOf = (message: Message): Body => (isGuarded(message) ? inWords : (bubbleOf(message.type) ?? unknown));

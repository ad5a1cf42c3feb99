/*
 * Picks the function that draws a message's body, with `unknown` as the fallback.
 */
import type { Message } from '#common/types';
import { bubbleOf } from '../feature';
import type { Body } from './frame';
import { unknown } from './text';
import './bubbles.css';

export const bodyOf = (message: Message): Body => bubbleOf(message) ?? unknown;

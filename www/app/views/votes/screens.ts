import { notYet } from '#core/notyet';
import type { Face } from '#core/types';

export const openBoosts = notYet<[kind: 'chat' | 'bot', id: number, target: Face, onChange?: () => void]>('openBoosts');

/** Fills the box with the level of a chat or bot, or removes it when there is none to show. */
export const boostCard = notYet<[box: HTMLElement, kind: 'chat' | 'bot', id: number, target: Face]>('boostCard');

export const openMyBoosts = notYet<[]>('openMyBoosts');

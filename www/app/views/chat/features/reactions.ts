/*
 * Hands a pressed reaction to `react`, reading the emoji from `data-emoji`.
 */
import type { Feature } from '../feature';
import { react } from '../list/react';

export const feature: Feature = {
  messageActs: { react: (view, message, { dataset }) => react(view, message, dataset.emoji ?? '') },
};

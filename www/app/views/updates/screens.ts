/*
 * Gives one action made by `notYet`, whose options may be left out.
 */
import { notYet } from '#core/notyet';

export const checkUpdate = notYet<[options?: { manual?: boolean }]>('checkUpdate');

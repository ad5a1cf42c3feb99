/*
 * Checks which media wait for a tap, depending on the settings, the sender and earlier taps.
 */
import { expect, test } from 'vitest';
import type { Message } from '#common/types';
import { type Settings, settings } from '#core/settings';
import { state } from '#core/state';
import { dsLoaded, heldBack } from './held';

/**
 * Sender 2 is someone else, since the test sets the user's id to 1.
 */
const message = (type: 'image' | 'gif', id: number, sender = 2) =>
  ({ id, chat_id: 7, type, created_at: 1, sender: { id: sender, name: '' } }) as Message;

test.each<[what: string, Partial<Settings>, Message, boolean]>([
  ['a picture', {}, message('image', 1), false],
  ['a picture while data are saved', { dataSaver: 'always' }, message('image', 1), true],
  ['one’s own picture', { dataSaver: 'always' }, message('image', 1, 1), false],
  ['a picture that was tapped', { dataSaver: 'always' }, message('image', 5), false],
  ['a GIF where nothing plays by itself', { autoplayGif: false }, message('gif', 1), true],
  ['a picture where nothing plays by itself', { autoplayGif: false }, message('image', 1), false],
])('%s, with %o', (_, changes, message, waits) => {
  state.me = { id: 1, name: 'Аня' };
  // The set is shared and isn't emptied between cases, so only the tapped picture may have the id
  // 5.
  dsLoaded.add(5);
  // Settings are shared too: both defaults are put back first, or one case would leak into the
  // next.
  Object.assign(settings, { dataSaver: 'off', autoplayGif: true }, changes);
  expect(heldBack(message)).toBe(waits);
});

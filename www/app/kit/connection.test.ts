/*
 * Compares text nodes by identity: a repeated call must keep the node, and a loss after a recovery
 * must bring a new one. The last `showOffline(false)` resets the flag that the module shares.
 */
import { expect, test } from 'vitest';
import { connectionPill, showOffline } from './connection';
import { $ } from './html';

test('a lost connection is read out once each time, not with every attempt to connect', () => {
  const pill = connectionPill();
  document.body.append(pill);
  const written = () => $('span', pill)!.firstChild;
  showOffline(true);
  const first = written();
  showOffline(true);
  expect(written()).toBe(first);
  showOffline(false);
  showOffline(true);
  expect(written()).not.toBe(first);
  showOffline(false);
  pill.remove();
});

import { afterEach, expect, test } from 'vitest';
import type { MusicTrack } from '#common/types';
import { playTracks } from '#components/tracks';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { $ } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { player } from '#media/player/player';
import { openFull } from './full';

// The player and its panel outlive a test, so both are put away here.
afterEach(() => {
  player.stop();
  closePanels();
});

test('a heart shows on all devices of its user, as the last tap left it', async () => {
  document.body.innerHTML = '<div id="app"></div>';
  const track: MusicTrack = { id: 4, url: '/uploads/4.mp3', title: 'Электричка', artist: 'Пригород', duration: 60 };
  playTracks([track]);
  openFull();
  const heart = $('[data-act="like"]')!;
  bus.emit('ws:track:liked', { id: 4, liked: true });
  expect(heart.ariaPressed).toBe('true');

  heart.click();
  const asked = await service.next('POST /api/music/like/4');
  // The frame tells the user's other device about an earlier tap.
  bus.emit('ws:track:liked', { id: 4, liked: true });
  // The tap asked to remove the like, and that pending wish outweighs the message.
  expect(heart.ariaPressed).toBe('false');
  asked.answer({ error: 'Не так быстро' }, 429);
  // The refusal returns the heart to its last known state, which is liked.
  await until(() => expect(heart.ariaPressed).toBe('true'));
  // This list was made before the change.
  playTracks([track]);
  // The list's track has no `liked`, yet the remembered state still wins.
  expect(heart.ariaPressed).toBe('true');
});

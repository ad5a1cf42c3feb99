/*
 * Clicks rows of a track list whose player is replaced by spies and whose clock is set by hand, so
 * `heard` shows what each tap asked of the player.
 */
import { expect, test, vi } from 'vitest';
import { $$ } from '#kit/html';
import { player } from '#media/player/player';
import { trackList } from './tracks';

test('a double click plays a track, and does not pause it again', () => {
  const { signal } = new AbortController();
  const root = document.body.appendChild(document.createElement('div'));
  const heard: string[] = [];
  let current: { trackId: number } | undefined;
  vi.spyOn(player, 'current', 'get').mockImplementation(() => current as never);
  vi.spyOn(player, 'toggle').mockImplementation(() => void heard.push('toggle'));
  // Sets `current` as a real start would; otherwise a later tap on that row could never reach
  // `toggle`.
  vi.spyOn(player, 'play').mockImplementation((tracks, at = 0) => {
    current = { trackId: tracks[at].trackId! };
    heard.push(tracks[at].title);
  });
  const now = vi.spyOn(Date, 'now');
  const tap = (row: number, time: number) => {
    now.mockReturnValue(time);
    $$('.track .item-main', root)[row].click();
  };
  trackList(root, { pauses: true, signal }).show(
    ['Маяк', 'Ледоход'].map((title, id) => ({ id, title, artist: '', duration: 20, url: `/${id}.mp3` })),
  );
  tap(0, 1000);
  tap(0, 1200);
  expect(heard).toEqual(['Маяк']);
  // Only 100 ms after the last tap, but on another row, so it plays.
  tap(1, 1300);
  // Now 7.7 s later on the current track: `pauses` makes this a toggle.
  tap(1, 9000);
  expect(heard, 'another track at once, and a tap of its own').toEqual(['Маяк', 'Ледоход', 'toggle']);
  vi.restoreAllMocks();
});

/*
 * Checks which sound is chosen, what may interrupt a ring and what replaces a broken file.
 * Rendered tunes are told apart as their source nodes are created and gathered in `tunes`, while
 * calls of the file player go to `log`. The clock is fake but rendering is not, hence the waiting.
 * The audio context and the rendered tunes outlast a single test.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '#core/settings';
import { beep, MSG_SOUNDS, previewSound, RINGTONES, ringtone } from './sounds';

const before = { ...settings };
/**
 * Both tables have keys such as `classic`, so ringtones get a prefix.
 */
const presets = Object.entries(MSG_SOUNDS).concat(Object.entries(RINGTONES).map(([name, preset]) => [`ring ${name}`, preset]));
/** Tells the sounds by their length, which differs for each. */
const nameOf = ({ duration }: AudioBuffer) =>
  presets.find(([, { n }]) => Math.abs(Math.max(...n.map(([, start, length]) => start + length)) + 0.02 - duration) < 0.001)?.[0];
let tunes: (string | undefined)[];
let log: string[];

beforeAll(() => void vi.useFakeTimers());
afterAll(() => void vi.useRealTimers());
beforeEach(() => {
  tunes = [];
  log = [];
  const Source = AudioBufferSourceNode;
  vi.stubGlobal(
    'AudioBufferSourceNode',
    class extends Source {
      constructor(context: AudioContext, options: AudioBufferSourceOptions) {
        super(context, options);
        // The message tune `classic` ends at 0.07 + 0.14 = 0.21 s, and `tuneOf` adds 0.02, so a
        // buffer of 0.23 s gives its name.
        tunes.push(nameOf(options.buffer!));
      }
    },
  );
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    log.push(`play ${this.src}`);
  });
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockImplementation(() => void log.push('pause'));
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  // Assigning the old values alone would leave keys that a test has added.
  for (const key of Object.keys(settings)) delete (settings as unknown as Record<string, unknown>)[key];
  Object.assign(settings, before);
});

const file = 'data:audio/wav;base64,AAAA';

test.each<[string, Partial<typeof settings>, 'in' | 'notify', string | undefined]>([
  ['nothing chosen, open chat', {}, 'in', 'classic'],
  ['nothing chosen, elsewhere', {}, 'notify', 'chime'],
  ['one sound for all', { msgSound: 'drop' }, 'notify', 'drop'],
  ['silence for all', { msgSound: 'none' }, 'notify', undefined],
  ['a sound of its own elsewhere', { msgSound: 'none', notifySound: 'pop' }, 'notify', 'pop'],
  ['a sound that is gone', { msgSound: 'custom' }, 'in', 'classic'],
  ['a file', { msgSound: 'custom', msgCustom: file }, 'in', `play ${file}`],
  ['sounds off', { sounds: false }, 'in', undefined],
])('a message with %s', async (_, changes, kind, expected) => {
  Object.assign(settings, changes);
  // The first sound may begin late. Each tune is rendered once.
  for (const name in MSG_SOUNDS) previewSound('msg', name);
  // One less, since `none` has no notes and creates no source.
  await vi.waitFor(() => expect(tunes).toHaveLength(Object.keys(MSG_SOUNDS).length - 1));
  previewSound('call', 'retro');
  await vi.waitFor(() => expect(tunes).toContain('ring retro'));
  tunes = [];
  // Gets past the 150 ms in which `beep` drops a second message.
  vi.advanceTimersByTime(1000);
  beep(kind);
  // This ring marks the end: with silence expected, it is the first thing heard.
  previewSound('call', 'retro');
  await vi.waitFor(() => expect(tunes).toContain('ring retro'));
  expect(log[0] ?? tunes[0]).toBe(expected ?? 'ring retro');
});

test('neither the end of a preview nor a message silences a ring', () => {
  Object.assign(settings, { ringSound: 'custom', ringCustom: file, msgSound: 'custom', msgCustom: 'data:audio/wav;base64,BBBB' });
  previewSound('call', 'custom');
  vi.advanceTimersByTime(3000);
  const stop = ringtone();
  // The mocked `play` starts nothing, and `playFile` yields only to a ring that isn't paused.
  vi.spyOn(HTMLMediaElement.prototype, 'paused', 'get').mockReturnValue(false);
  beep();
  // The preview's stop falls due here, 4000 ms after its start, but the ring has raised `played`
  // since, so it pauses nothing.
  vi.advanceTimersByTime(3000);
  expect(log).toEqual([`play ${file}`, `play ${file}`]);
  stop();
  expect(log.at(-1)).toBe('pause');
});

test('a file that the browser can’t play leaves neither a message nor a call silent', async () => {
  Object.assign(settings, { ringSound: 'custom', ringCustom: file, msgSound: 'custom', msgCustom: file });
  vi.mocked(HTMLMediaElement.prototype.play).mockRejectedValue(new DOMException('', 'NotSupportedError'));
  vi.advanceTimersByTime(1000);
  beep();
  await vi.waitFor(() => expect(tunes).toContain('classic'));
  tunes = [];
  const stop = ringtone();
  await vi.waitFor(() => expect(tunes).toEqual(['ring classic']));
  // The failure cleared `own`, so the next turn of the interval plays notes too.
  vi.advanceTimersByTime(2600);
  await vi.waitFor(() => expect(tunes).toEqual(['ring classic', 'ring classic']));
  stop();
});

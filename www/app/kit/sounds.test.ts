import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '#core/settings';
import { beep, previewSound, ringtone } from './sounds';

const before = { ...settings };
let pitches: number[];
let log: string[];

beforeAll(() => void vi.useFakeTimers());
afterAll(() => void vi.useRealTimers());
beforeEach(() => {
  pitches = [];
  log = [];
  const Tone = OscillatorNode;
  vi.stubGlobal(
    'OscillatorNode',
    class extends Tone {
      constructor(context: AudioContext, options: OscillatorOptions) {
        super(context, options);
        pitches.push(options.frequency!);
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
  for (const key of Object.keys(settings)) delete (settings as unknown as Record<string, unknown>)[key];
  Object.assign(settings, before);
});

const file = 'data:audio/wav;base64,AAAA';

test.each<[string, Partial<typeof settings>, 'in' | 'notify', number | string | undefined]>([
  ['nothing chosen, open chat', {}, 'in', 740],
  ['nothing chosen, elsewhere', {}, 'notify', 1047],
  ['one sound for all', { msgSound: 'drop' }, 'notify', 1400],
  ['silence for all', { msgSound: 'none' }, 'notify', undefined],
  ['a sound of its own elsewhere', { msgSound: 'none', notifySound: 'pop' }, 'notify', 520],
  ['a sound that is gone', { msgSound: 'custom' }, 'in', 740],
  ['a file', { msgSound: 'custom', msgCustom: file }, 'in', `play ${file}`],
  ['sounds off', { sounds: false }, 'in', undefined],
])('a message with %s', async (_, changes, kind, expected) => {
  Object.assign(settings, changes);
  // The browser lets the first sound begin a moment later.
  previewSound('call', 'retro');
  await vi.waitFor(() => expect(pitches.length).toBe(8));
  pitches = [];
  vi.advanceTimersByTime(1000);
  beep(kind);
  expect(pitches[0] ?? log[0]).toBe(expected);
});

test('neither the end of a preview nor a message silences a ring', () => {
  Object.assign(settings, { ringSound: 'custom', ringCustom: file, msgSound: 'custom', msgCustom: 'data:audio/wav;base64,BBBB' });
  previewSound('call', 'custom');
  vi.advanceTimersByTime(3000);
  const stop = ringtone();
  vi.spyOn(HTMLMediaElement.prototype, 'paused', 'get').mockReturnValue(false);
  beep();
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
  await vi.waitFor(() => expect(pitches).toContain(740));
  pitches = [];
  const stop = ringtone();
  await vi.waitFor(() => expect(pitches).not.toEqual([]));
  const once = pitches.length;
  vi.advanceTimersByTime(2600);
  expect(pitches.length).toBe(2 * once);
  stop();
});

/*
 * Tests the voice settings through the page: it clicks rows, presses keys and changes fields, then
 * compares the sheet, the stored settings and the microphone tracks. Microphones are opened
 * through the browser's own `getUserMedia`, which is watched or made to fail where a test needs
 * it. Settings and toasts outlive a test, so they are reset before each one.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { $, $$ } from '#kit/html';
import { GroupCall } from '../group/call';
import { prefs, setPrefs } from './prefs';
import { openVoiceSettings } from './settings';

const { mediaDevices } = navigator;

const rowOf = (text: string) => $$<HTMLElement>('.voice-set .item').find(({ textContent }) => textContent?.includes(text))!;
const keyOf = (text: string) => $('kbd', rowOf(text))?.textContent;
/**
 * Returns false if a listener prevented the default action, which shows that the key was taken as
 * a hotkey.
 */
const press = (code: string, key = code, held: KeyboardEventInit = {}) =>
  document.body.dispatchEvent(new KeyboardEvent('keydown', { code, key, bubbles: true, cancelable: true, ...held }));
const said = () => $$('.toast').map(({ textContent }) => textContent?.trim());
const fieldOf = (name: string) => $<HTMLSelectElement>(`select[name="${name}"]`)!;

function choose(name: string, value: string): void {
  const field = fieldOf(name);
  // Setting the value from code fires no event, so the change is dispatched by hand.
  field.value = value;
  field.dispatchEvent(new Event('change', { bubbles: true }));
}

async function open() {
  // The previous sheet is still fading.
  await expect.poll(() => $('.voice-set')).toBeNull();
  const shown = await openVoiceSettings();
  onTestFinished(() => shown.close());
  return shown;
}

/** Collects all microphones that are opened from now on. */
function watchOpened(): MediaStreamTrack[] {
  const tracks: MediaStreamTrack[] = [];
  // Taken before the spy replaces the method; otherwise the mock would call itself.
  const ask = mediaDevices.getUserMedia.bind(mediaDevices);
  const spy = vi.spyOn(mediaDevices, 'getUserMedia').mockImplementation(async (wanted) => {
    const stream = await ask(wanted);
    tracks.push(...stream.getTracks());
    return stream;
  });
  onTestFinished(() => spy.mockRestore());
  // The array fills up later, as microphones open.
  return tracks;
}

beforeEach(() => {
  for (const toast of $$('.toast')) toast.remove();
  setPrefs({ mic: '', ptt: true, hk_mute: 'Ctrl+Shift+M', hk_deaf: 'Ctrl+Shift+D', hk_ptt: '`' });
});

test('a hotkey is the next key that can be one', async () => {
  const { close } = await open();
  rowOf('Микрофон вкл/выкл').click();
  expect(keyOf('Микрофон вкл/выкл')).toBe('Нажмите клавишу…');
  // Neither Alt alone nor Alt+Enter can be this hotkey, so the recording goes on.
  press('AltLeft', 'Alt', { altKey: true });
  press('Enter', 'Enter', { altKey: true });
  // The letter comes from the position of the key, so "KeyK" gives K although the layout types
  // "л".
  expect(press('KeyK', 'л', { altKey: true })).toBe(false);
  expect([keyOf('Микрофон вкл/выкл'), prefs().hk_mute]).toEqual(['Alt+K', 'Alt+K']);

  // Recording another hotkey cancels the first, which keeps its old value.
  rowOf('Микрофон вкл/выкл').click();
  rowOf('Клавиша рации').click();
  expect(keyOf('Микрофон вкл/выкл')).toBe('Alt+K');
  // Push-to-talk accepts a modifier by itself, unlike the other hotkeys.
  press('ControlLeft', 'Control', { ctrlKey: true });
  expect(keyOf('Клавиша рации')).toBe('LCtrl');
  rowOf('Не слышать никого').click();
  press('Backspace');
  expect([keyOf('Не слышать никого'), prefs().hk_deaf]).toEqual(['Не задано', '']);
  rowOf('Клавиша рации').click();
  // Escape ends only the recording: the old key stays, and so does the sheet.
  press('Escape');
  expect([keyOf('Клавиша рации'), $$('.voice-set').length]).toEqual(['LCtrl', 1]);
  rowOf('Клавиша рации').click();
  close();
  // Closing the sheet cancels the recording, so the key keeps its default action and the setting
  // its value.
  expect([press('KeyA'), prefs().hk_ptt]).toEqual([true, 'LCtrl']);
});

test('a test of the microphone ends with the sheet, and starts anew with another microphone', async () => {
  const tracks = watchOpened();
  const { close } = await open();
  const live = () => tracks.filter(({ readyState }) => readyState === 'live').length;
  const button = $<HTMLButtonElement>('[data-act="test"]')!;
  button.click();
  await expect.poll(() => Number($('.voice-meter')?.ariaValueNow)).toBeGreaterThan(0);
  const [, first] = [...fieldOf('mic').options].map(({ value }) => value);
  // The track is compared with this id below, so it must name an actual device.
  expect(first).not.toBe('default');
  choose('mic', first);
  await expect.poll(() => tracks.at(-1)?.getSettings().deviceId).toBe(first);
  // The microphone opened first must have been stopped by the switch.
  await expect.poll(live).toBe(1);
  button.click();
  // Checked without polling: the second click stops the track at once.
  expect([button.textContent?.trim(), live()]).toEqual(['Проверить микрофон', 0]);
  button.click();
  // The microphone opens after the sheet was closed.
  close();
  // Counted while the request is still pending, so exactly one more track arrives, and it must be
  // stopped although the sheet is gone.
  const opened = tracks.length;
  await expect.poll(() => tracks.length).toBe(opened + 1);
  await expect.poll(live).toBe(0);
});

test('a call takes a new microphone over, and it is told only when it did', async () => {
  const call = new GroupCall({ id: 7, title: 'Поход' }, 'call');
  onTestFinished(() => call.end());
  await call.devices.open(false);
  await open();
  const before = call.devices.mic;
  const [, other] = [...fieldOf('mic').options].map(({ value }) => value);
  // Acts like a device that is in use, so the switch fails.
  const refuse = vi.spyOn(mediaDevices, 'getUserMedia').mockRejectedValue(new DOMException('', 'NotReadableError'));
  onTestFinished(() => refuse.mockRestore());
  choose('mic', other);
  await expect.poll(said).toEqual(['Не удалось переключить микрофон']);
  // After a failed switch, the call keeps its old track, still live.
  expect([call.devices.mic, before?.readyState]).toEqual([before, 'live']);
  refuse.mockRestore();
  choose('mic', other);
  await expect.poll(said).toContain('Микрофон переключён');
  // After a successful one, the old track is stopped.
  expect([call.devices.mic?.getSettings().deviceId, before?.readyState]).toEqual([other, 'ended']);
  // Output device and volume also count for running calls.
  const sink = vi.spyOn(HTMLMediaElement.prototype, 'setSinkId');
  onTestFinished(() => sink.mockRestore());
  // Gives the call a playing element, so that there is something to move to another output.
  call.players.play(2, 'mic', call.devices.mic!);
  const [, speaker] = [...fieldOf('out').options].map(({ value }) => value);
  // The empty value checks the way back to the system's default.
  for (const out of [speaker, '']) {
    choose('out', out);
    await expect.poll(() => (sink.mock.contexts.at(-1) as HTMLMediaElement | undefined)?.sinkId).toBe(out);
  }
  // Push-to-talk was on, so two clicks turn it off and on again. With no key held, the running
  // call's microphone must end up closed.
  rowOf('Режим рации').click();
  rowOf('Режим рации').click();
  expect([call.ptt, call.devices.mic?.enabled]).toEqual([true, false]);
});

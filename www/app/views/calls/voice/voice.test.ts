/*
 * Checks the stored voice preferences, the naming of key and mouse combinations, and the switch
 * for call sounds. Preferences are tested through real storage, combinations through tables of
 * synthetic events, and sounds by counting started oscillators.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { ls } from '#core/ls';
import { comboOf, keyLabel, mainKey } from './keys';
import { applySink, audioConstraints, prefs, setPrefs } from './prefs';
import { sfx } from './sounds';

test('what is kept on the device lies over the defaults', () => {
  const defaults = prefs();
  expect(defaults).toMatchObject({ mic: '', vol: 100, ptt: false, hk_mute: 'Ctrl+Shift+M', hk_ptt: '`', ptt_delay: 200 });
  expect(audioConstraints()).toEqual({ echoCancellation: true, noiseSuppression: true, autoGainControl: true });
  ls.set('voice_prefs', { vol: 40 });
  expect(prefs()).toEqual({ ...defaults, vol: 40 });
  // A partial change must keep the volume stored before: 40 still reaches the audio element below
  // as 0.4.
  setPrefs({ mic: 'usb', ec: false });
  expect(audioConstraints()).toMatchObject({ deviceId: { ideal: 'usb' }, echoCancellation: false });
  const audio = new Audio();
  applySink(audio);
  expect(audio.volume).toBe(0.4);
  // Written past `ls`, so that the text can be broken JSON. Reading it must give the defaults,
  // without an exception.
  localStorage.setItem('qx_voice_prefs', '{');
  expect(prefs()).toEqual(defaults);
});

const key = (code: string, held = {}) => new KeyboardEvent('keydown', { code, ...held });
const button = (button: number, held = {}) => new MouseEvent('mousedown', { button, ...held });

// Names follow the physical key: "KeyM" gives M even when the layout types a Cyrillic letter. An
// empty result means that the input can't be a hotkey. Mouse buttons count from 0 in the event but
// from 1 in the name.
test.each([
  [key('KeyM', { ctrlKey: true, shiftKey: true, key: 'Ь' }), 'Ctrl+Shift+M'],
  [key('ControlLeft', { ctrlKey: true }), 'LCtrl'],
  [key('Backquote', { shiftKey: true }), 'Shift+`'],
  [key('Digit7', { altKey: true, metaKey: true }), 'Alt+Win+7'],
  [key('Numpad5'), 'Num5'],
  [key('NumpadEnter'), 'NumEnter'],
  [key('F12'), 'F12'],
  [key('ArrowUp'), 'Up'],
  [key('Enter'), ''],
  [key(''), ''],
  [button(3, { ctrlKey: true }), 'Mouse4'],
  [button(1), ''],
])('%o is %j', (event, combo) => expect(comboOf(event)).toBe(combo));

test.each([
  ['Ctrl+Shift+M', 'M', 'Ctrl+Shift+M'],
  ['Ctrl+`', '`', 'Ctrl+Ё (`)'],
  ['Mouse5', 'Mouse5', 'Боковая кнопка мыши 2'],
  ['', '', 'Не задано'],
])('%j: its key is %j, it reads %j', (combo, main, label) => expect([mainKey(combo), keyLabel(combo)]).toEqual([main, label]));

test('sounds stay off when the user wants none', () => {
  const start = vi.spyOn(OscillatorNode.prototype, 'start');
  onTestFinished(() => start.mockRestore());
  sfx('undeaf');
  // "undeaf" has two notes, each with its own oscillator. The count must still be 2 after the
  // muted call.
  expect(start).toHaveBeenCalledTimes(2);
  setPrefs({ sounds: false });
  sfx('undeaf');
  expect(start).toHaveBeenCalledTimes(2);
});

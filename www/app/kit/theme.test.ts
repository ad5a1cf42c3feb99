/*
 * Covers the way from settings to the page in three stages: `look` for the usual settings,
 * `themeLook` for custom themes, and `applySettings` for what ends up on the document. The first
 * two are compared as plain values, while the last changes the shared `settings` object and reads
 * the page.
 */
import { expect, test } from 'vitest';
import type { ThemeData } from '#common/records/themes';
import { type Settings, settings } from '#core/settings';
import { applySettings, look } from './theme';
import { themeLook } from './themelook';

/**
 * A copy, because the last test writes into `settings` itself and needs values to start from.
 */
const base: Settings = { ...settings, customTheme: null };

test.each<[string, Partial<Settings>, theme: string, vars: Record<string, string>]>([
  ['a fresh device', {}, 'dark', { '--accent': '#FF6A00', '--accent-rgb': '255,106,0', '--bubble-r': '18px', '--fs': '16px' }],
  ['the system’s light theme', { theme: 'auto' }, 'light', {}],
  ['an unknown accent', { accent: 'toString' }, 'dark', { '--accent': '#FF6A00', '--accent2': '#FF8A1F' }],
  ['an accent of one’s own', { accent: 'custom', customAccent: '#2060a0' }, 'dark', { '--accent': '#2060a0', '--accent2': '#487db1' }],
  ['black in the dark', { accent: 'custom', customAccent: '#000000' }, 'dark', { '--accent': '#404040' }],
  ['black in the light', { theme: 'light', accent: 'custom', customAccent: '#000000' }, 'light', { '--accent': '#000000' }],
  ['white in the light', { theme: 'light', accent: 'custom', customAccent: '#ffffff' }, 'light', { '--accent': '#cccccc' }],
  ['a broken accent of one’s own', { accent: 'custom', customAccent: 'red' }, 'dark', { '--accent': '#FF6A00' }],
])('%s', (_, changes, theme, vars) => {
  // The system counts as light in each case, so a dark result shows that the setting outranks it.
  // White in the light stops at 20% black, #cccccc, the first step with a brightness of at most
  // 0.65.
  expect(look({ ...base, ...changes }, true)).toMatchObject({ theme, vars });
});

test.each<[string, ThemeData, theme: string, vars: Record<string, string>]>([
  [
    'a theme that leaves out much',
    { accent: '#102030', base: 'light', bg: '#ffffff', text: '#000000', radius: 4 },
    'light',
    {
      '--accent2': '#3b4855',
      '--bg2': '#f5f5f5',
      '--card': '#ededed',
      '--elev': '#e6e6e6',
      '--text2': '#616161',
      '--bubble-in': '#e6e6e6',
      '--line': 'rgba(0,0,0,0.07)',
      '--bubble-r': '4px',
      '--chat-bg': '#ffffff',
    },
  ],
  ['a theme that is nothing', {}, 'dark', { '--accent': '#ff6a00', '--bg': '#08080a' }],
  ['a theme that is an accent', { accent: '#102030' }, 'dark', { '--bg': '#08080a' }],
  [
    'a stranger’s theme that brings more than colours',
    { accent: '#6080a0', accent2: 'url(//x)', bg: 'red;x:y', card: '#12', radius: '9px;' as never },
    'dark',
    { '--accent2': '#7d97b1', '--bg': '#08080a', '--card': '#19191a' },
  ],
])('%s', (_, data, theme, vars) => {
  const result = themeLook(data);
  expect(result).toMatchObject({ theme, vars });
  // A semicolon could end the declaration and begin another, and a slash could be part of an
  // address to load.
  expect(Object.values(result.vars).join()).not.toMatch(/[;/]/);
});

test('the page takes on the settings, and drops a theme that is gone', async () => {
  const root = document.documentElement;
  const apply = (changes: Partial<Settings>) => {
    // Starting from `base` undoes the changes of the call before.
    Object.assign(settings, base, changes);
    return applySettings();
  };
  // This call has to be awaited, since a custom theme may first load its module.
  await apply({ customTheme: { accent: '#102030', bg: '#111111' }, uiScale: 200, reduceMotion: true, contrast: true, dataSaver: 'always' });
  expect(root.style.getPropertyValue('--bg')).toBe('#111111');
  expect(document.body.style.zoom).toBe('1.6');
  expect(root.className.split(' ').sort()).toEqual(expect.arrayContaining(['a11y-contrast', 'data-saver', 'no-anim']));
  // Not awaited on purpose: without a custom theme, applySettings reaches its end before it
  // returns, so the page must already be right on the next line.
  void apply({ uiScale: 0 });
  expect(root.style.getPropertyValue('--bg')).toBe('');
  expect(document.body.style.zoom).toBe('');
  expect(root.classList.contains('no-anim')).toBe(false);

  // Another tab has changed the settings.
  localStorage.setItem('qx_settings', '{"theme":"light"}');
  // Browsers send this event only to other documents, so the test has to dispatch it itself.
  dispatchEvent(new StorageEvent('storage', { key: 'qx_settings' }));
  expect(root.dataset.theme).toBe('light');
  localStorage.removeItem('qx_settings');
});

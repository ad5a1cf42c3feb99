import { expect, test } from 'vitest';
import { type Settings, settings } from '#core/settings';
import { applySettings, look } from './theme';

const base: Settings = { ...settings, customTheme: null };

test.each<[string, Partial<Settings>, theme: string, vars: Record<string, string | null>]>([
  [
    'a fresh device',
    {},
    'dark',
    { '--accent': '#FF6A00', '--accent-rgb': '255,106,0', '--bubble-r': '18px', '--fs': '16px', '--bg': null },
  ],
  ['the system’s light theme', { theme: 'auto' }, 'light', {}],
  ['an unknown accent', { accent: 'toString' }, 'dark', { '--accent': '#FF6A00', '--accent2': '#FF8A1F' }],
  ['an accent of one’s own', { accent: 'custom', customAccent: '#000000' }, 'dark', { '--accent': '#000000', '--accent2': '#2e2e2e' }],
  ['a broken accent of one’s own', { accent: 'custom', customAccent: 'red' }, 'dark', { '--accent': '#FF6A00' }],
  [
    'a custom theme',
    { customTheme: { accent: '#102030', base: 'light', bg: '#ffffff', text: '#000000', radius: 4 }, bubbleRadius: 9, accent: 'blue' },
    'light',
    {
      '--accent': '#102030',
      '--bg': '#ffffff',
      '--card': '#ededed',
      '--line': 'rgba(0,0,0,0.07)',
      '--bubble-r': '4px',
      '--chat-bg': '#ffffff',
    },
  ],
  ['a custom theme without base', { theme: 'light', customTheme: { accent: '#102030' } }, 'dark', { '--bg': '#08080a' }],
  ['a custom theme without accent', { theme: 'light', customTheme: { accent: '', bg: '#123456' } }, 'light', { '--bg': null }],
  [
    'a stranger’s theme that brings more than colours',
    { customTheme: { accent: '#102030', accent2: 'url(//x)', bg: 'red;x:y', card: '#12', radius: '9px;' as never } },
    'dark',
    { '--accent2': '#3b4855', '--bg': '#08080a', '--card': '#19191a', '--bubble-r': '18px' },
  ],
])('%s', (_, changes, theme, vars) => {
  const result = look({ ...base, ...changes }, true);
  expect(result.theme).toBe(theme);
  expect(result.vars).toMatchObject(vars);
});

test('the page takes on the settings, and drops a theme that is gone', () => {
  const root = document.documentElement;
  const apply = (changes: Partial<Settings>) => {
    Object.assign(settings, base, changes);
    applySettings();
  };
  apply({ customTheme: { accent: '#102030', bg: '#111111' }, uiScale: 200, reduceMotion: true, contrast: true, dataSaver: 'always' });
  expect(root.style.getPropertyValue('--bg')).toBe('#111111');
  expect(document.body.style.zoom).toBe('1.6');
  expect(root.className.split(' ').sort()).toEqual(expect.arrayContaining(['a11y-contrast', 'data-saver', 'no-anim']));
  apply({ uiScale: 0 });
  expect(root.style.getPropertyValue('--bg')).toBe('');
  expect(document.body.style.zoom).toBe('');
  expect(root.classList.contains('no-anim')).toBe(false);

  // Another tab changed them.
  localStorage.setItem('qx_settings', '{"theme":"light"}');
  dispatchEvent(new StorageEvent('storage', { key: 'qx_settings' }));
  expect(root.dataset.theme).toBe('light');
  localStorage.removeItem('qx_settings');
});

import { expect, test } from 'vitest';
import { ls } from './ls';
import { saveIfFits, saveSettings, settings } from './settings';

test('what is too large for the storage changes nothing, and later settings are still kept', () => {
  saveSettings({ wallpaper: 'night' });
  expect(saveIfFits({ wallpaper: `custom:data:,${'x'.repeat(11_000_000)}` })).toBe(false);
  expect(settings.wallpaper).toBe('night');
  saveSettings({ fontSize: 18 });
  expect(ls.get('settings')).toMatchObject({ wallpaper: 'night', fontSize: 18 });
  expect(saveIfFits({ wallpaper: 'custom:data:,x' })).toBe(true);
  expect([settings.wallpaper, ls.get<typeof settings>('settings').wallpaper]).toEqual(['custom:data:,x', 'custom:data:,x']);
});

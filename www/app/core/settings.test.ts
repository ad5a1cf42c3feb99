/*
 * Checks how settings reach the storage: at once or not at all for large values, delayed for small
 * ones.
 */
import { expect, test, vi } from 'vitest';
import { ls } from './ls';
import { saveIfFits, saveSettings, settings } from './settings';
import { until } from './standin';

test('what is too large for the storage changes nothing, and later settings are still kept', async () => {
  saveSettings({ wallpaper: 'night' });
  expect(saveIfFits({ wallpaper: `custom:data:,${'x'.repeat(11_000_000)}` })).toBe(false);
  expect(settings.wallpaper).toBe('night');
  saveSettings({ fontSize: 18 });
  await until(() => expect(ls.get('settings')).toMatchObject({ wallpaper: 'night', fontSize: 18 }));
  expect(saveIfFits({ wallpaper: 'custom:data:,x' })).toBe(true);
  expect([settings.wallpaper, ls.get<typeof settings>('settings').wallpaper]).toEqual(['custom:data:,x', 'custom:data:,x']);
});

test('a slider has the record stored once it rests, and a change in another tab takes nothing from it', async () => {
  const written = vi.spyOn(Storage.prototype, 'setItem');
  for (const fontSize of [17, 18, 19]) saveSettings({ fontSize });
  expect(written).not.toHaveBeenCalled();
  // Assigning the property bypasses the spied `setItem`, so this write isn't counted. The event is
  // sent by hand, since browsers send it only to other tabs.
  localStorage.qx_settings = JSON.stringify({ ...settings, fontSize: 16, theme: 'light' });
  dispatchEvent(new StorageEvent('storage', { key: 'qx_settings' }));
  // The theme comes from the other tab, but 19 wins over its 16 because that change was still
  // waiting to be stored.
  await until(() => expect(ls.get('settings')).toMatchObject({ theme: 'light', fontSize: 19 }));
  expect(written).toHaveBeenCalledOnce();
  written.mockRestore();
});

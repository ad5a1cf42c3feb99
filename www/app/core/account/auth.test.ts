/*
 * Checks that a sign-in request carries the name worked out from the browser's agent string, and
 * lists the names expected for sample agents.
 */
import '../standin';
import { expect, test } from 'vitest';
import { service } from '../standin';
import { deviceName, postAuth } from './auth';

test('whoever signs in tells the device, whatever the screen says', async () => {
  // `postAuth` spreads the body before its own `device`, so 'мой' is overwritten.
  void postAuth('login', { username: 'marina', device: 'мой' });
  expect((await service.next('POST /api/auth/login')).body).toEqual({ username: 'marina', device: deviceName(navigator.userAgent) });
});

// Agents contain several signs at once: the last one has Chrome/120 too, and is Edge because
// `deviceName` tries that sign first.
test.each([
  ['Mozilla/5.0 (Linux; Android 14; Pixel 8 Build/UQ1A) Chrome/120 QuorvexApp/1.2', 'Vantiro · Pixel 8'],
  ['QuorvexApp/1.2', 'Vantiro · Android'],
  ['Mozilla/5.0 (Windows NT 10.0) Chrome/120 YaBrowser/24', 'Веб · Яндекс Браузер, Windows'],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) Version/17 Safari/604', 'Веб · Safari, iOS'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15) Chrome/120 Edg/120', 'Веб · Edge, macOS'],
])('%s is called %s', (agent, name) => {
  expect(deviceName(agent)).toBe(name);
});

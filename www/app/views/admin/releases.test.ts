/*
 * Checks that the app tab of the staff's panel shows a release announced on the bus without
 * rebuilding the form that is being filled in.
 */
import { beforeEach, expect, test } from 'vitest';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { shown } from '#kit/testing';
import { openAdmin } from './panel';

beforeEach(() => {
  closeAllPages();
  document.body.innerHTML = '<div id="app"></div>';
  document.documentElement.classList.add('no-anim');
  state.me = { id: 1, name: 'Илья', is_admin: true, staff_role: 'owner' };
  service.open = [];
});

test('what somebody else publishes is shown at once, and what is being filled in stays', async () => {
  openAdmin('app');
  const release = (version_code: number) => ({ version_code, version_name: `1.8.${version_code}`, url: '/a.apk', size: 5 });
  (await service.next('GET /api/app/latest')).answer(release(4));
  const notes = await shown(() => $<HTMLTextAreaElement>('.adm [name="changelog"]'));
  notes.value = 'Что нового';
  // The event alone doesn't change the list here: the tab asks the service again, and the test
  // answers that second request itself.
  bus.emit('ws:app_update', release(5));
  (await service.next('GET /api/app/latest')).answer(release(5));
  await until(() => expect($$('.adm-release b').map(({ textContent }) => textContent)).toEqual(['Версия 1.8.5 (5)']));
  // `toBe` compares the element itself. A new textarea with the same text would fail, as it would
  // lose the cursor.
  expect($('.adm [name="changelog"]')).toBe(notes);
});

/*
 * Checks how addresses are sorted into routes, and that slow name lookups don't open pages over
 * newer ones. The first part is a pure table; the second holds back the mocked service's answers
 * to control their order.
 */
import { expect, test } from 'vitest';
import { SITE } from '#core/net/servers';
import { service } from '#core/standin';
import { closeAllPages, page, stack } from '#kit/pages';
import { openMention, type Route, routeOf } from './links';

const outside: Route = { to: 'outside' };

test.each<[string, Route]>([
  ['https://any.example/invoice/abc-1234', { to: 'invoice', code: 'abc-1234' }],
  ['https://any.example/invoice/abc-123', outside],
  ['https://any.example/invoice/abc-1234/more', outside],
  ['http://any.example/theme/dusk/', { to: 'theme', code: 'dusk' }],
  ['vantiro://theme/dusk', { to: 'theme', code: 'dusk' }],
  ['quorvex://theme/dusk', { to: 'name', code: 'dusk' }],
  ['vantiro://chat/42/7', { to: 'chat', id: 42, message: 7 }],
  ['quorvex://chat/42', { to: 'chat', id: 42, message: undefined }],
  ['quorvex://join/a1b2c3', { to: 'invite', code: 'a1b2c3' }],
  [`${SITE}/+a1b2c3d4?from=mail`, { to: 'invite', code: 'a1b2c3d4' }],
  ['https://elsewhere.example/+a1b2c3d4', outside],
  [`${SITE}/@lena`, { to: 'name', code: 'lena' }],
  [`${SITE}/@le`, outside],
  [`${SITE}/@lena/15`, outside],
  ['vantiro://user/lena', { to: 'name', code: 'lena' }],
  ['vantiro://lena', { to: 'nowhere' }],
  ['https://elsewhere.example/?next=vantiro://chat/42', outside],
  ['tel:+79001234567', outside],
])('%s', (address, route) => {
  expect(routeOf(address)).toEqual(route);
});

test('a name that is found late does not cover what was opened meanwhile', async () => {
  document.body.innerHTML = '<div id="app"></div>';
  const found = async (name: string, id: number) =>
    (await service.next(`GET /api/resolve/${name}`)).answer({ kind: 'chat', chat: { id, type: 'group', title: name } });
  const slow = openMention('lena');
  // Opening a page while the lookup is pending makes its result unwanted, so the stack must still
  // hold just this page.
  page({ title: 'Другое' });
  await found('lena', 8);
  await slow;
  expect(stack.length).toBe(1);

  const [first, last] = [openMention('lena'), openMention('ilya')];
  // The later request is answered first, and the earlier one must then open nothing although its
  // answer comes last.
  await found('ilya', 9);
  await last;
  await found('lena', 8);
  await first;
  // Skips the page left over from the first half of the test.
  expect(stack.map(({ el }) => el.ariaLabel).slice(1)).toEqual(['ilya']);
  closeAllPages();
});

/*
 * Tests the theme routes over HTTP with freshly made users. The first test follows one theme from
 * private to listed, installed and deleted, so its steps depend on their order. The second sends
 * requests with one wrong part each and expects all of them to be refused.
 */
import { expect, test } from 'vitest';
import type { ThemeRecord } from '#common/records/themes';
import { newcomer, service, useService } from '../testing';

useService();

/**
 * The accent mixes upper and lower case on purpose or not, but the tests expect it back exactly as
 * sent.
 */
const DATA = { base: 'light', accent: '#FF2d92', bg: '#fff5f9', text: '#2a1420', radius: 12, wallpaper: 'grad:#ffffff,#ffe0f0,160' };
const slugs = (themes: ThemeRecord[]) => themes.map(({ slug }) => slug);

test('a theme belongs to who made it, and to everybody once it is in the catalogue', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  // The spaces around the name must be gone in the answer.
  const made = await anna.post<ThemeRecord>('/api/themes', { name: ' Заря ', data: DATA, public: false });
  expect(made).toMatchObject({ name: 'Заря', data: DATA, public: false, mine: true, installs: 0, author: { id: anna.me.id } });
  expect(made.slug).toMatch(/^[\w-]{4,24}$/);
  expect(made.link).toBe(`${service.url}/theme/${made.slug}`);
  expect(slugs(await anna.get('/api/themes/mine'))).toEqual([made.slug]);
  expect(slugs(await boris.get('/api/themes?sort=new'))).not.toContain(made.slug);

  // The link is enough, both in the application and in a browser.
  expect(await boris.get(`/api/themes/${made.slug}`)).toMatchObject({ name: 'Заря', mine: false });
  // With `manual`, fetch returns the redirect itself, so its status and target can be compared.
  const page = await fetch(made.link, { redirect: 'manual' });
  expect([page.status, page.headers.get('location')]).toEqual([302, `/web/#theme=${made.slug}`]);

  // Boris can open the theme by its link, yet changing it answers 404, as if it did not exist.
  expect((await boris.ask('PATCH', `/api/themes/${made.id}`, { name: 'Моя', data: DATA, public: true })).status).toBe(404);
  expect((await boris.ask('DELETE', `/api/themes/${made.id}`)).status).toBe(404);
  await anna.ask('PATCH', `/api/themes/${made.id}`, { name: 'Заря', data: DATA, public: true });
  expect(slugs(await boris.get('/api/themes?sort=new'))[0]).toBe(made.slug);

  // Each person counts once.
  for (const who of [boris, boris, anna]) await who.post(`/api/themes/${made.slug}/install`);
  const listed = await boris.get<ThemeRecord[]>('/api/themes?sort=top');
  expect(listed.find(({ id }) => id === made.id)?.installs).toBe(2);
  // `map` makes a new array each time, so sorting the second one leaves the first in the order
  // that the server sent.
  expect(listed.map(({ installs }) => installs)).toEqual(listed.map(({ installs }) => installs).sort((a, b) => b - a));

  expect((await anna.ask('DELETE', `/api/themes/${made.id}`)).status).toBe(200);
  expect((await boris.ask('GET', `/api/themes/${made.slug}`)).status).toBe(404);
});

// Each case replaces one part of a valid request, so a 400 can be traced to that part.
test.each<[string, object]>([
  ['no name', { name: ' ' }],
  ['a name too long', { name: 'я'.repeat(41) }],
  ['no accent', { data: { ...DATA, accent: undefined } }],
  ['a style in place of a colour', { data: { ...DATA, card: 'red;position:fixed' } }],
  ['a picture that tells who looks at it', { data: { ...DATA, wallpaper: 'custom:https://sly.example/eye.png' } }],
  ['the same without a scheme', { data: { ...DATA, wallpaper: 'custom://sly.example/eye.png' } }],
  ['no theme at all', { data: 'dark' }],
])('nobody can give others %s', async (_, wrong) => {
  const anna = await newcomer();
  // `wrong` is spread last to override the valid values.
  expect((await anna.ask('POST', '/api/themes', { name: 'Заря', data: DATA, public: true, ...wrong })).status).toBe(400);
});

import { beforeEach, expect, test } from 'vitest';
import type { Me } from '#common/types';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$, h, html } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { privacyKeyPage } from './rule';

const anna = { id: 1, name: 'Анна', username: 'anna' };
const boris = { id: 2, name: 'Борис', username: 'boris' };
const me = (privacy: object) => ({ id: 9, name: 'Я', privacy }) as unknown as Me;
const EXCEPTIONS = 'GET /api/me/privacy/exceptions';

beforeEach(() => {
  closeAllPages();
  // Drops requests that an earlier test left unanswered. They would otherwise show up in the
  // checks that `service.open` is empty.
  service.open.length = 0;
  $('#app')?.remove();
  document.body.append(h(html`<div id="app"></div>`));
});

/**
 * The accessible name goes before the text, and a part of it is enough: "Убрать Анна" finds the
 * button labelled "Убрать Анна из исключений".
 */
const press = (name: string) =>
  $$('.page button')
    .find((button) => (button.ariaLabel ?? button.textContent!).includes(name))!
    .click();
const chosen = () => $('.page [aria-checked="true"]')!.textContent!.trim();
const shows = (text: string) => $('.page')!.textContent!.includes(text);

test('an audience is saved as it is chosen, and stands back when the service refuses', async () => {
  state.me = me({});
  privacyKeyPage('birthday');
  expect(chosen()).toContain('Мои друзья');
  // This audience is chosen already. The first PATCH taken below is the one for "Никто", and none
  // is left afterwards, so this tap has sent nothing.
  press('Мои друзья');
  press('Никто');
  const refused = await service.next('PATCH /api/me');
  expect(refused.body).toEqual({ privacy: { birthday: 'nobody' } });
  refused.answer({ error: 'Не сейчас' }, 400);
  await until(() => expect(chosen()).toContain('Мои друзья'));
  expect(service.open.filter(({ method }) => method === 'PATCH')).toEqual([]);

  press('Все');
  (await service.next('PATCH /api/me')).answer(me({ birthday: 'all' }));
  // When everybody is allowed, the list of people to allow disappears, and the empty list of
  // exclusions reads "Все, кроме…".
  await until(() => expect(shows('Всегда разрешать')).toBe(false));
  // Otherwise the change would arrive during the next test.
  await until(() => expect(state.me?.privacy?.birthday).toBe('all'));
  expect(shows('Все, кроме…')).toBe(true);
});

test('exceptions that have not loaded are loaded again before anything is changed', async () => {
  state.me = me({ calls: 'contacts', exc: { calls: { allow: [1], deny: [2] } } });
  privacyKeyPage('calls');
  (await service.next(EXCEPTIONS)).answer({ error: 'Сервис занят' }, 500);
  press('Всегда разрешать');
  (await service.next(EXCEPTIONS)).answer({ error: 'Сервис занят' }, 500);
  await until(() => expect($('.toast')?.textContent).toContain('Сервис занят'));
  // After the second failure, neither the picker nor a further request may appear. Picking people
  // without knowing the lists could overwrite them.
  expect([$('.sheet'), service.open]).toEqual([null, []]);
  // The lists never loaded, so this number comes from the ids in `state.me`.
  expect(shows('1 чел.')).toBe(true);
});

test('whoever is taken out of the exceptions one after the other stays out', async () => {
  state.me = me({ calls: 'contacts' });
  privacyKeyPage('calls');
  (await service.next(EXCEPTIONS)).answer({ calls: { allow: [anna], deny: [boris] } });
  await until(() => expect(shows('@boris')).toBe(true));
  press('Убрать Анна');
  press('Убрать Борис');
  const first = await service.next('PATCH /api/me');
  expect(first.body).toEqual({ privacy: { exc: { calls: { allow: [], deny: [2], seen: { allow: [1], deny: [2] } } } } });
  // The second removal waits for the first. Its `seen` below is then the result of the first,
  // without Anna, so she isn't put back.
  expect(service.open).toEqual([]);
  first.answer(me({ calls: 'contacts', exc: { calls: { allow: [], deny: [2] } } }));
  expect((await service.next('PATCH /api/me')).body).toEqual({
    privacy: { exc: { calls: { allow: [], deny: [], seen: { allow: [], deny: [2] } } } },
  });
  expect(shows('@anna')).toBe(false);
});

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Me } from '#common/types';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closePanels, overlayStack } from '#kit/overlays';
import { choose, freshApp } from '#kit/testing';
import { editProfile } from './edit';

/**
 * Has no mark, subscription or staff rights; a test that needs one passes it to open().
 */
const ANYA: Me = { id: 1, name: 'Аня', username: 'anya', bio: 'Рисую', city: 'Псков', gender: 'f', birth_date: '1996-05-14' };

beforeEach(() => {
  freshApp();
  Object.assign(service, { open: [], log: [], always: () => undefined });
});
afterEach(() => {
  vi.restoreAllMocks();
  closePanels();
});

function open(more: Partial<Me> = {}): void {
  state.me = { ...ANYA, ...more };
  editProfile();
}
/**
 * Setting `value` from a script fires no input event, so these tests rely on the form reading its
 * fields when it needs them.
 */
const type = (name: string, value: string) => {
  $<HTMLInputElement>(`[name="${name}"]`)!.value = value;
};
const save = () => $('.sheet-foot > .btn')!.click();
/**
 * The dialog appears some time after the click. Until its button exists, find() gives undefined,
 * the click throws, and waitFor tries again.
 */
const answer = (label: string) =>
  vi.waitFor(() =>
    $$('.modal .btn')
      .find(({ textContent }) => textContent === label)!
      .click(),
  );
/** Answers like the service, which returns the changed record. */
const patched = async () => {
  const request = await service.next('PATCH /api/me');
  // The body is laid over the current user, so fields that weren't sent come back unchanged.
  request.answer({ ...state.me, ...request.body });
  return request.body;
};

test('only words go out when nothing else has changed, and no mark is at stake', async () => {
  open({ verified: true });
  type('city', ' Выборг ');
  save();
  // toEqual also fails on extra keys, so this shows that the untouched name, login and bio stay
  // out of the request, and that the spaces around the city are cut off.
  expect(await patched()).toEqual({ city: 'Выборг' });
  await vi.waitFor(() => expect($$('.toast').at(-1)?.textContent).toBe('Профиль сохранён'));
  expect(state.me?.city).toBe('Выборг');
});

test('a verified name is changed only after a question; with a no, the date of birth is kept all the same', async () => {
  open({ verified: true });
  type('name', 'Анна');
  $('.date-field .icon-btn')!.click();
  save();
  // This request arrives while the question about the name is still unanswered, which shows that
  // the date doesn't depend on the answer.
  expect(await patched()).toEqual({ birth_date: null });
  await answer('Отмена');
  await vi.waitFor(() => expect($('.sheet-foot > .btn.busy')).toBeNull());
  // After the refusal the date is saved and the name in the state is the old one, but the field
  // keeps the new name for another try.
  expect([state.me?.birth_date, state.me?.name, $<HTMLInputElement>('[name="name"]')!.value]).toEqual([null, 'Аня', 'Анна']);
  // The date now equals the saved one, so the question comes with no request before it, and the
  // next PATCH is the one with the name.
  save();
  await answer('Сменить');
  expect(await patched()).toMatchObject({ name: 'Анна' });
});

test('a step back asks before it takes what was changed, and only then', async () => {
  const back = () => overlayStack.at(-1)!();
  open();
  type('bio', 'Рисую и пишу');
  back();
  await answer('Отмена');
  // One overlay left means that the question is gone and the sheet is still open.
  await vi.waitFor(() => expect(overlayStack).toHaveLength(1));
  expect($<HTMLInputElement>('[name="bio"]')!.value).toBe('Рисую и пишу');
  // With the old text back in the field nothing counts as changed, so this step back closes the
  // sheet without asking.
  type('bio', 'Рисую');
  back();
  expect(overlayStack).toHaveLength(0);
});

test('staff keep their mark, and a refusal keeps what was typed', async () => {
  open({ verified: true, is_admin: true });
  type('name', 'Анна');
  type('username', 'ilya');
  // No question is answered here: if staff were asked one, the PATCH below would never arrive and
  // the test would fail.
  save();
  const request = await service.next('PATCH /api/me');
  request.answer({ error: 'Это имя уже занято' }, 409);
  await vi.waitFor(() => expect($$('.toast').at(-1)?.textContent).toBe('Это имя уже занято'));
  expect($<HTMLInputElement>('[name="username"]')!.value).toBe('ilya');
});

test.each(['image/heic', 'image/gif'])('a file that only calls itself %s is refused in words', async (type) => {
  open();
  $('[data-act="avatar"]')!.click();
  // The content is one letter, so the file can't be opened as a picture despite its type. The
  // empty log below shows that no request was made for it.
  await choose(new File(['x'], 'a', { type }));
  await vi.waitFor(() => expect($$('.toast').at(-1)?.textContent).toBe('Эту картинку не удалось открыть'));
  expect(service.log).toEqual([]);
});

test('a new cover takes the place of the video that lay over the old one', async () => {
  open({ premium: true, premium_profile: { cover_video: '/uploads/a.mp4' } });
  vi.spyOn(XMLHttpRequest.prototype, 'status', 'get').mockReturnValue(200);
  vi.spyOn(XMLHttpRequest.prototype, 'responseText', 'get').mockReturnValue('{"url":"/uploads/b.gif"}');
  vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(function (this: XMLHttpRequest) {
    this.dispatchEvent(new ProgressEvent('load'));
  });
  // This file must really open as a picture to get past the check. Its type, image/gif, then lets
  // it skip the cropping screen, which the test doesn't operate.
  const dot = atob('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7');
  $('[data-act="cover"]')!.click();
  await choose(new File([Uint8Array.from(dot, (sign) => sign.charCodeAt(0))], 'a.gif', { type: 'image/gif' }));
  expect(await patched()).toEqual({ cover: '/uploads/b.gif', cover_video: null });
});

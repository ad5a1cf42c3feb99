import '/www/styles/index.css';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AdminGift } from '#common/records/admin';
import { service, until } from '#core/standin';
import { $, $$ } from '#kit/html';
import { choose, freshApp, press, toasted, write } from '#kit/testing';
import { giftEditor, isFilm } from './gifteditor';
import { grantGift } from './grantgift';

beforeEach(() => freshApp());

/**
 * Limited, with a print run of 12, so that emptying the limit visibly changes the tier in the
 * preview.
 */
const gift: AdminGift = {
  key: 'snow',
  name: 'Первый снег',
  emoji: '❄️',
  price: 600,
  lim: 12,
  issued: 3,
  tier: 'limited',
  active: true,
  media: '/gifts/snow.svg',
  media_type: 'image',
  bg: ['#cfeaff', '#3d73c9'],
};

/**
 * Takes the last drop field on the page, which belongs to the editor opened last. The file has no
 * type, so its name alone decides whether it is a film.
 */
async function pick(name: string, size = 1): Promise<void> {
  $$('.adm-drop').at(-1)!.click();
  await choose(new File([new Uint8Array(size)], name));
}

test('the picture that was picked last belongs to a gift, and saving waits for it', async () => {
  const sent: XMLHttpRequest[] = [];
  // Nothing is sent: each request is only collected in `sent`, in the order in which the uploads
  // began.
  const uploads = vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(function (this: XMLHttpRequest) {
    sent.push(this);
  });
  const arrive = (request: XMLHttpRequest, url: string) => {
    // `status` and `responseText` are read-only getters of the prototype, so they are defined on
    // the request itself before `onload` reads them.
    Object.defineProperties(request, { status: { value: 200 }, responseText: { value: JSON.stringify({ url }) } });
    request.onload?.(new ProgressEvent('load'));
  };
  const done = vi.fn();
  giftEditor(gift, done);
  expect($('.adm-preview .gift')!.className).toContain('limited');
  write('limit', '');
  expect($('.adm-preview .gift')!.className).toContain('legendary');

  // One byte more than 15 MB. The refusal comes before any request, as the empty `sent` shows.
  await pick('large.png', 15 * 1_048_576 + 1);
  await toasted('Файл больше 15 МБ');
  expect(sent).toHaveLength(0);
  // A single zero byte can't be opened as a picture, so this file is turned down before the upload
  // as well.
  await pick('broken.png');
  await toasted('Эту картинку не удалось открыть');
  expect(sent).toHaveLength(0);
  await pick('first.webm');
  await until(() => expect(sent).toHaveLength(1));
  // The ending in capitals must be recognised too; otherwise the file would be tested as a picture
  // and refused.
  await pick('second.MOV');
  await until(() => expect(sent).toHaveLength(2));
  await press('Сохранить');
  // The older upload ends first. Its answer must neither release the waiting save nor become the
  // picture of the gift.
  arrive(sent[0], '/uploads/first.webm');
  // Gives a save that was released too early the time to show up in `service`.
  await new Promise((wait) => setTimeout(wait, 50));
  expect(service.open).toHaveLength(0);
  arrive(sent[1], '/uploads/second.mov');
  const save = await service.next('POST /api/admin/gifts');
  // The emptied limit arrives as 0 and the tier as 'legendary', while `seen` still carries the
  // gift as it was opened.
  expect(save.body).toEqual({
    key: 'snow',
    name: 'Первый снег',
    emoji: '❄️',
    price: 600,
    limit: 0,
    tier: 'legendary',
    bg: gift.bg,
    media: '/uploads/second.mov',
    seen: gift,
  });
  save.answer({ ok: true });
  await toasted('Подарок обновлён');
  expect(done).toHaveBeenCalledOnce();

  // When the editor is closed or the upload fails, no gift may be created without its picture.
  const closed = () => press('Закрыть').then(() => sent.at(-1)!.onabort?.(new ProgressEvent('abort')));
  // The end of the latest upload through an error, in contrast to the abort that closing the sheet
  // stands for.
  const lost = () => sent.at(-1)!.onerror?.(new ProgressEvent('error'));
  for (const [before, end] of [closed, lost].entries()) {
    giftEditor(null, done);
    write('name', 'Кит');
    await pick('third.webm');
    // Two uploads were made above, so the first round waits for the third and the second round for
    // the fourth.
    await until(() => expect(sent).toHaveLength(before + 3));
    await press('Создать подарок');
    await end();
    await new Promise((wait) => setTimeout(wait, 50));
    expect(service.open).toHaveLength(0);
  }
  uploads.mockRestore();
  expect([isFilm({ type: '', name: 'a.WEBM' }), isFilm({ type: 'image/png', name: 'a.png' })]).toEqual([true, false]);
});

test('gifts are granted once, however often one tries; without a number it is one', async () => {
  grantGift([gift, { ...gift, key: 'rose', name: 'Роза', lim: 0 }]);
  await press('Выдать подарок');
  // Without a recipient the form shows an error and posts nothing.
  await until(() => expect($$('.error').map(({ textContent }) => textContent)).toContain('Укажите получателя'));
  write('username', '@boris');
  write('count', '');
  await press('Роза');
  await press('Выдать подарок');
  const first = await service.next('POST /api/admin/gifts/grant');
  expect(first.body).toEqual({ username: '@boris', gift: 'rose', count: 1, message: '', key: expect.any(String) });
  first.fail();
  // The repeat carries the key of the first attempt and `late` instead of the whole order, so both
  // belong to one grant.
  const again = await service.next('POST /api/admin/gifts/grant');
  expect(again.body).toEqual({ key: first.body?.key, late: true });
  again.answer({ ok: true });
  await toasted('Подарок выдан 🎁');
});

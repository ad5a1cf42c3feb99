import { beforeEach, expect, test } from 'vitest';
import type { Me } from '#common/types';
import { bus } from '#core/bus';
import { saveSettings, settings } from '#core/settings';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages } from '#kit/pages';
import { choose } from '#kit/testing';
import { bugReport } from './bugreport';
import { chatSettingsPage } from './chats';
import { inviteLinks } from './invite';
import { privacyPage } from './privacy';
import { sessionsPage } from './sessions';
import { soundName, soundPicker } from './sounds';
import { drawTab } from './tab';
import { openWallpapers, wallpaperName } from './wallpapers';

const ANYA: Me = { id: 1, name: 'Аня', username: 'anya', email_verified: true };

// Panels and pages are closed before the document is emptied, and the settings that the tests
// change are put back last, after storage has been cleared.
beforeEach(() => {
  closePanels();
  closeAllPages();
  document.body.innerHTML = '<div id="app"></div>';
  localStorage.clear();
  // A copy, so that a test changing the user's fields doesn't alter ANYA for the next one.
  state.me = { ...ANYA };
  saveSettings({ theme: 'dark', accent: 'vantiro', wallpaper: 'vantiro', fontSize: 16, msgSound: undefined, msgCustom: undefined });
});

/**
 * The last page in the document, which is the one opened most recently; the assertion fails a test
 * later if none is open.
 */
const page = () => $$('.page').at(-1)!;
/**
 * Takes the first row whose text contains the given part, subtitles included. The assertion hides
 * that it may be undefined, which some tests use to check that a row is absent.
 */
const rowOf = (text: string, root: ParentNode = page()) => $$('.item', root).find(({ textContent }) => textContent!.includes(text))!;
const said = () => $$('.toast').map(({ textContent }) => textContent);

test('the tab shows what there is for this user, and keeps the focus when something changes', async () => {
  const tab = document.createElement('div');
  document.body.append(tab);
  drawTab(tab);
  // Waits for the first drawing; the absence of the admin row is checked after it, since on an
  // empty tab that check would pass for nothing.
  await until(() => expect(rowOf('О приложении', tab)).toBeDefined());
  expect(rowOf('Панель администратора', tab)).toBeUndefined();
  expect(rowOf('Безопасность', tab).textContent).not.toContain('почту');
  (await service.next('GET /api/wallet')).answer({ balance: 1012.5, history: [] });
  // The separators are matched with \s because number formatting may put a non-breaking space
  // there instead of an ordinary one.
  await until(() => expect(rowOf('Кошелёк', tab).textContent).toMatch(/1\s012,5\s₽/));

  const focused = rowOf('Настройка чатов', tab);
  focused.focus();
  // Two changes at once: the email is no longer verified, so the security row must ask for it, and
  // the user is now verified, so the verification row must go.
  state.me = { ...ANYA, email_verified: false, verified: true };
  bus.emit('me:changed');
  expect(rowOf('Безопасность', tab).textContent).toContain('Привяжите почту');
  expect(rowOf('Верификация', tab)).toBeUndefined();
  // Compares identity: the focused row must be the same element after the redraw, since a replaced
  // one would have lost the focus.
  expect(document.activeElement).toBe(focused);
  expect(rowOf('О приложении', tab).textContent).toContain('3.7.5');
  bus.emit('update:available');
  expect(rowOf('О приложении', tab).textContent).toContain('Обновление');

  // Lists the actions of rows marked as current. The mark has to survive a redraw and disappear
  // when the page is closed.
  const marked = () => $$('[aria-current]', tab).map(({ dataset }) => dataset.act);
  rowOf('Конфиден', tab).click();
  await until(() => expect(marked(), 'the page that is open').toEqual(['privacy']));
  bus.emit('me:changed');
  expect(marked()).toEqual(['privacy']);
  closeAllPages();
  expect(marked()).toEqual([]);
});

test('a switch that the service refuses turns back and says why', async () => {
  privacyPage();
  const closed = rowOf('Закрытый профиль');
  closed.click();
  // The switch turns at once, before the service has answered; the refusal below has to turn it
  // back.
  expect(closed.ariaChecked).toBe('true');
  const asked = await service.next('PATCH /api/me');
  expect(asked.body).toEqual({ privacy: { closed: true } });
  asked.answer({ error: 'Сначала подтвердите почту' }, 400);
  await until(() => expect(closed.ariaChecked).toBe('false'));
  expect(said()).toContain('Сначала подтвердите почту');

  closed.click();
  // Checked before the request is answered: the note on the page follows the pending value as
  // well.
  expect(page().textContent).toContain('🔒 Профиль закрыт');
  // The answer also carries a birthday rule that wasn't asked for, which shows that the page takes
  // over the whole privacy object from the service and not just its own change.
  (await service.next('PATCH /api/me')).answer({ ...ANYA, privacy: { closed: true, birthday: 'nobody' } });
  await until(() => expect(rowOf('День рождения').textContent).toContain('Никто'));
});

test('the look of chats: a slider in use stays with its user, a colour for subscribers stays theirs', async () => {
  chatSettingsPage();
  const slider = $<HTMLInputElement>('[name="fontSize"]')!;
  slider.focus();
  slider.value = '19';
  // Setting value from code fires no event, so one is sent by hand; it bubbles to reach a listener
  // placed higher up.
  slider.dispatchEvent(new Event('input', { bubbles: true }));
  bus.emit('me:changed');
  // After the redraw the slider must still be in the document with its value, or a user dragging
  // it would lose hold of it. The output beside it shows the same number.
  expect([settings.fontSize, slider.isConnected, slider.value, $('output')!.textContent]).toEqual([19, true, '19', '19']);

  const gold = $('[aria-label="Золото"]')!;
  gold.click();
  await until(() => expect($('.modal')?.textContent).toContain('Цвет для Premium'));
  // The offer of a subscription is all that happens: the saved accent and both check marks stay as
  // they were.
  expect([settings.accent, gold.ariaChecked, $('[aria-label="Vantiro"]')!.ariaChecked]).toEqual(['vantiro', 'false', 'true']);
  closePanels();
  $('[aria-label="Синий"]')!.click();
  $('[data-value="light"]')!.click();
  expect([settings.accent, document.documentElement.dataset.theme]).toEqual(['blue', 'light']);

  // With a custom theme, choosing a standard look switches the theme off.
  saveSettings({ customTheme: { base: 'dark', accent: '#00ff00' } });
  // A custom theme is neither of the standard looks, so no mode may be marked while it is on.
  expect($$('[aria-checked="true"]', $('.set-modes')!)).toEqual([]);
  $('[data-value="light"]')!.click();
  expect([settings.customTheme, document.documentElement.dataset.theme]).toEqual([null, 'light']);
});

test('a picture that the storage has no room for changes nothing', async () => {
  openWallpapers();
  // Fills nearly all the space a browser usually gives localStorage, about five million
  // characters, so the larger picture can't be stored.
  localStorage.setItem('filler', 'x'.repeat(5_200_000));
  // The canvas gives a PNG; wrapping its bytes in a new blob relabels them as a GIF, the type that
  // both files below claim.
  const pixels = new Blob([new Uint8Array(await (await drawn()).arrayBuffer())], { type: 'image/gif' });
  $('.set-gallery')!.click();
  // A readable picture followed by 400,000 zero bytes: large in size, yet its beginning is still
  // an image.
  await choose(new File([pixels, new Uint8Array(400_000)], 'large.gif', { type: 'image/gif' }));
  await until(() => expect(said()).toContain('Файл слишком большой'));
  // Both the setting and the name shown must be the old ones, so a failed save leaves no half-made
  // choice.
  expect([settings.wallpaper, wallpaperName()]).toEqual(['vantiro', 'Vantiro']);
  localStorage.removeItem('filler');

  $('.set-gallery')!.click();
  await choose(new File([pixels], 'small.gif', { type: 'image/gif' }));
  await until(() => expect(said()).toContain('Обои установлены'));
  expect(wallpaperName()).toBe('Свои');
  // With a picture of one's own, none of the ready-made wallpapers is marked as chosen.
  expect($('[aria-checked="true"]', page())).toBeNull();
});

/**
 * Draws a real 4 by 4 image, since code that decodes pictures would reject made-up bytes. The test
 * above may use it although it is defined later, because test bodies run after the module has
 * loaded.
 */
const drawn = (): Promise<Blob> => {
  const canvas = new OffscreenCanvas(4, 4);
  canvas.getContext('2d')!.fillRect(0, 0, 4, 4);
  return canvas.convertToBlob();
};

test('a sound of one’s own may have a megabyte, and serves messages and notices alike', async () => {
  soundPicker('notify');
  const own = () => $('.sheet [data-act="upload"]')!;
  const sound = (size: number) => new File([new Uint8Array(size)], 'bell.mp3', { type: 'audio/mpeg' });
  own().click();
  // One byte above the limit of 1024 × 1024 = 1,048,576. It is refused, and the default sound
  // stays.
  await choose(sound(1_048_577));
  await until(() => expect(said()).toContain('Файл больше 1 МБ'));
  expect(soundName('notify')).toBe('Колокольчик');
  own().click();
  // Exactly the limit, which must still be accepted.
  await choose(sound(1_048_576));
  await until(() => expect(soundName('notify')).toBe('Свой звук'));
  closePanels();
  soundPicker('msg');
  // The uploaded sound is offered for messages without a second upload. Switching to another sound
  // and back shows that the file isn't lost when messages stop using it, and that the choice for
  // notices isn't affected.
  for (const [value, name] of [
    ['custom', 'Свой звук'],
    ['drop', 'Капля'],
    ['custom', 'Свой звук'],
  ]) {
    $$('.sheet').at(-1)!.querySelector<HTMLElement>(`[data-value="${value}"]`)!.click();
    expect([soundName('msg'), soundName('notify')]).toEqual([name, 'Свой звук']);
  }
});

test('a device that can’t be sent away says so and stays in the list; one that goes leaves the focus to the next', async () => {
  sessionsPage();
  // The id is put into the device name so that rowOf() can find the row by text.
  const device = (id: string, current: boolean) => ({ id, device: `Веб · ${id}`, ip: '', last_active: 0, current });
  (await service.next('GET /api/sessions')).answer([device('here', true), device('a/b', false), device('c', false)]);
  const end = async () => {
    // Runs inside until() because the row may not be drawn yet: rowOf() then gives undefined,
    // focus() throws, and the attempt is repeated. The focus set here is what the last check
    // follows.
    await until(() => rowOf('a/b').focus());
    rowOf('a/b').click();
    // Confirms the dialog: the confirming button is the last one in it.
    await until(() => $$('.modal .btn').at(-1)!.click());
  };
  await end();
  const asked = await service.next('DELETE /api/sessions/');
  // The slash in the id must arrive encoded, otherwise the service would see two path segments.
  expect(asked.path).toBe('/api/sessions/a%2Fb');
  asked.answer({ error: 'Сеанс не завершился' }, 500);
  await until(() => expect(said()).toContain('Сеанс не завершился'));
  await end();
  (await service.next('DELETE /api/sessions/')).answer({});
  // The successful deletion is followed by a fresh request for the list, which comes back without
  // the ended session.
  (await service.next('GET /api/sessions')).answer([device('here', true), device('c', false)]);
  // The focused row is gone by now, so the focus must be on the next one for someone using the
  // keyboard to carry on.
  await until(() => expect(document.activeElement!.textContent).toContain('Веб · c'));
});

test('a report takes six pictures and a few words, and keeps both when it isn’t sent', async () => {
  bugReport();
  const sheet = $$('.sheet').at(-1)!;
  const shots = () => $$('img', sheet).length;
  const picture = await drawn();
  $('[data-act="add"]', sheet)!.click();
  // Eight files are chosen at once, two more than fit; the surplus is dropped and the first checks
  // below expect six.
  await choose(...Array.from({ length: 8 }, (_, i) => new File([picture], `${i}.png`, { type: 'image/png' })));
  await until(() => expect(shots()).toBe(6));
  // The button for adding goes away when the report is full.
  expect($('[data-act="add"]', sheet)).toBeNull();
  // Each click removes one picture, so the count runs from 5 down to 0 and the report is later
  // sent without images.
  for (let left = 5; left >= 0; left--) {
    $('[data-act="remove"]', sheet)!.click();
    expect(shots()).toBe(left);
  }
  const text = $<HTMLTextAreaElement>('textarea', sheet)!;
  const send = $('.sheet-foot .btn', sheet)!;
  // Nine characters once the outer spaces are trimmed, one short of the ten required; with the
  // spaces counted it would wrongly pass. The next text has exactly ten.
  text.value = ' Девять зн ';
  send.click();
  expect(said()).toContain('Опишите проблему чуть подробнее');
  text.value = 'Десять зна';
  send.click();
  const asked = await service.next('POST /api/bugs');
  expect(asked.body).toMatchObject({ text: 'Десять зна', images: [], app_version: '3.7.5' });
  // Simulates a lost connection, not an answer with an error. The sheet must stay open with the
  // text, so the user can try again.
  asked.fail();
  await until(() => expect(said()).toContain('Нет соединения с сервером'));
  expect([text.isConnected, text.value]).toEqual([true, 'Десять зна']);
});

test('an invitation names whoever has a name', () => {
  expect(inviteLinks('anya').invitation).toMatch(/\/download\/\?ref=anya$/);
  expect(inviteLinks('anya').profile).toMatch(/\/@anya$/);
  // toEqual ignores properties that are undefined, so this accepts a profile that is missing or
  // undefined but not one with an address.
  expect(inviteLinks(null)).toEqual({ invitation: expect.stringMatching(/\/download\/$/) });
});

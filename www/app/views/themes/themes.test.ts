import { beforeEach, expect, test } from 'vitest';
import type { ThemeData } from '#common/records/themes';
import { ls } from '#core/ls';
import { saveSettings, settings } from '#core/settings';
import { service, until } from '#core/standin';
import '/www/styles/index.css';
import type { ThemeRecord } from '#common/records/themes';
import { $, $$ } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages, stack } from '#kit/pages';
import { write } from '#kit/testing';
import { themeLook } from '#kit/themelook';
import { applyTheme } from './apply';
import { themeBuilder } from './builder';
import { editTheme } from './editor';
import { openThemes } from './page';
import { PRESETS } from './presets';
import { previewTheme } from './preview';

/**
 * Only some of the colours are given, so these tests also cover a theme that leaves the others
 * out.
 */
const DATA: ThemeData = { base: 'dark', accent: '#ff7aa8', bg: '#160d18', text: '#fbeff6' };
/**
 * `more` comes last, so it replaces the values above it.
 */
const record = (more: Partial<ThemeRecord> = {}): ThemeRecord => ({
  id: 1,
  slug: 'evening',
  name: 'Вечер',
  data: DATA,
  installs: 0,
  public: true,
  mine: false,
  link: 'http://any.example/theme/evening',
  ...more,
});

beforeEach(() => {
  closePanels();
  closeAllPages();
  document.body.innerHTML = '<div id="app"></div>';
  localStorage.clear();
  // The settings are also held in memory, so clearing the storage alone would carry them over into
  // the next test.
  saveSettings({ accent: 'vantiro', customAccent: undefined, bubbleRadius: undefined, wallpaper: 'vantiro', customTheme: null });
});

/**
 * Earlier toasts can still be in the document; the last one is the newest.
 */
const said = () => $$('.toast').at(-1)?.textContent;
/**
 * Part of the text is enough, and of several matches the last one counts. Without a match, the
 * click that follows throws.
 */
const button = (text: string) => $$('button').findLast(({ textContent }) => textContent!.includes(text))!;
/**
 * Reads pairs of hex digits and skips the `#`: `#7c5cff` gives 124, 92 and 255.
 */
const parts = (colour: string) => colour.match(/\w\w/g)!.map((part) => Number.parseInt(part, 16));

// `themeLook` may adjust colours, so the presets are held to colours that it leaves nearly alone.
test.each(Object.entries(PRESETS))('the colours of the preset %s are good as they are, or nearly', (_, preset) => {
  const { theme, vars } = themeLook(preset);
  // The variables are written with dashes where the fields have underscores, so these three are
  // renamed. `name` and `base` are no colours and are taken out.
  const { name, base, bubble_in, bubble_in_text, bubble_out_text, ...plain } = preset;
  const own = { ...plain, 'bubble-in': bubble_in, 'bubble-in-text': bubble_in_text, 'bubble-out-text': bubble_out_text };
  expect(theme).toBe(base);
  for (const [field, value] of Object.entries(own)) {
    const shown = parts(vars[`--${field}`]);
    // Takes the largest difference of the three channels, which may be 9 at most. With `#0a0a12`
    // shown as `#0a0a14`, the differences are 0, 0 and 2, so it passes. The field is named if it
    // fails.
    expect(Math.max(...parts(String(value)).map((part, i) => Math.abs(part - shown[i]))), field).toBeLessThan(10);
  }
});

// A gradient and an uploaded picture are taken over. A picture from another site, an unknown value
// and none at all leave the user's wallpaper, while the theme itself is still put on.
test.each([
  ['grad:#102030,#405060,90', 'grad:#102030,#405060,90'],
  ['custom:/uploads/lake.jpg', 'custom:/uploads/lake.jpg'],
  ['custom:https://sly.example/eye.png', 'ocean'],
  ['nothing of ours', 'ocean'],
  [undefined, 'ocean'],
])('with a theme that brings the wallpaper %s, conversations have %s', (brought, wallpaper) => {
  // Differs from the wallpaper set in `beforeEach`, so that keeping the user's choice can be told
  // from a return to the default.
  saveSettings({ wallpaper: 'ocean' });
  applyTheme({ ...DATA, wallpaper: brought }, 'Вечер');
  expect([settings.wallpaper, settings.customTheme?.name]).toEqual([wallpaper, 'Вечер']);
});

test('a shared theme is shown, put on and counted; one without room on the device changes nothing', async () => {
  // Not awaited: it ends only after the reply that the next line gives.
  void previewTheme('evening');
  // The name contains markup, and the test expects to read it as plain text in the sheet and in
  // the toast.
  (await service.next('GET /api/themes/evening')).answer(record({ name: '<b>Вечер</b>', author: { id: 2, name: 'Соня' }, installs: 21 }));
  await until(() => expect($('.sheet')?.textContent).toMatch(/<b>Вечер<\/b>.*Соня.*21 установка/s));
  button('Применить тему').click();
  await service.next('POST /api/themes/evening/install');
  expect([settings.customTheme?.accent, said()]).toEqual(['#ff7aa8', 'Тема «<b>Вечер</b>» включена']);

  // The name doesn't matter when themes are compared.
  applyTheme(DATA, 'Моя');
  // A record needs no request, so this can be awaited. The theme in force has the same data under
  // another name and still counts as being on.
  await previewTheme(record());
  expect(button('Тема включена')).toBeDefined();

  // The picture is part of the data itself, three million characters long, which is too much to be
  // stored.
  const large = { ...DATA, wallpaper: `custom:data:image/png,${'x'.repeat(3_000_000)}` };
  await previewTheme(record({ slug: 'large', data: large }));
  button('Применить тему').click();
  // The refusal leaves both the earlier theme and the wallpaper in place.
  expect([said(), settings.customTheme?.name, settings.wallpaper]).toEqual(['Файл слишком большой', 'Моя', 'vantiro']);
  saveSettings({ fontSize: 17 });
  await until(() => expect(ls.get<typeof settings>('settings').fontSize, 'what is changed later is still kept').toBe(17));

  closePanels();
  void previewTheme('gone');
  // The message in the service's answer is what the user gets to read.
  (await service.next('GET /api/themes/gone')).answer({ error: 'Такой темы нет' }, 404);
  await until(() => expect(said()).toBe('Такой темы нет'));
});

test('the catalogue shows the order that was chosen last; without a connection it doesn’t call itself empty', async () => {
  openThemes();
  (await service.next('GET /api/themes/mine')).answer([record({ id: 5, name: 'Слива', public: false, mine: true })]);
  // This request is left open while the order changes, and is answered only after the newer one.
  const popular = await service.next('GET /api/themes?sort=top');
  button('Новые').click();
  (await service.next('GET /api/themes?sort=new')).answer([record({ name: 'Новая' })]);
  await until(() => expect($('.th-all')!.textContent).toContain('Новая'));
  popular.answer([record({ name: 'Популярная' })]);
  await until(() => expect($('.th-mine')!.textContent).toMatch(/Слива.*только у вас/s));
  // The late answer must not replace the list that was chosen after it.
  expect($('.th-all')!.textContent).not.toContain('Популярная');

  button('Популярные').click();
  // A lost connection has to show as an error; the text for an empty catalogue is expected only
  // after a real, empty answer.
  (await service.next('GET /api/themes?sort=top')).fail();
  await until(() => expect($('.th-all')!.textContent).toContain('Нет соединения с сервером'));
  button('Повторить').click();
  // The user's themes have already arrived, so trying again asks for the catalogue alone.
  (await service.next('GET /api/themes?sort=top')).answer([]);
  await until(() => expect($('.th-all')!.textContent).toContain('станьте первым'));

  applyTheme(PRESETS.sakura);
  // Checked without waiting: the tiles are marked by the time `applyTheme` returns.
  expect($$('.set-tile.active').map(({ textContent }) => textContent?.trim())).toEqual(['Сакура']);
  button('Стандартная').click();
  expect([settings.customTheme, $('.th-now h2')!.textContent]).toEqual([null, 'Стандартная тема']);
});

test('a theme is made colour by colour, and what is typed survives a refusal', async () => {
  editTheme({ name: 'Моя тема', data: { ...PRESETS.midnight, wallpaper: 'night' } });
  // A name of blanks counts as none, and no request is made.
  write('name', '   ');
  button('Сохранить тему').click();
  expect(said()).toBe('Введите название темы');
  // The button is busy during an attempt, so the test waits before it presses again.
  await until(() => expect(button('Сохранить тему').ariaBusy).toBeNull());
  write('name', ' Заря ');
  write('accent', '#00aa88');
  write('radius', '9');
  button('Сохранить тему').click();
  const asked = await service.next('POST /api/themes');
  // A preset carries its name among the colours, but the request has it beside the data.
  const { name: _, ...midnight } = PRESETS.midnight;
  const data = { ...midnight, accent: '#00aa88', radius: 9, wallpaper: 'night' };
  // The blanks around the name are gone, and the typed radius has become a number. The test can't
  // know the key, so it only checks the type.
  expect(asked.body).toEqual({ name: 'Заря', data, public: false, key: expect.any(String) });
  asked.answer({ error: 'Слишком много тем' }, 400);
  await until(() => expect(said()).toBe('Слишком много тем'));
  await until(() => expect(button('Сохранить тему').ariaBusy).toBeNull());
  // After the refusal the editor is still open and no theme has been put on.
  expect([stack.length, settings.customTheme]).toEqual([1, null]);

  // Nothing is typed again, so this succeeds only if the form has kept its values.
  button('Сохранить тему').click();
  // The theme is applied as the service has stored it.
  (await service.next('POST /api/themes')).answer(record({ name: 'Заря', data: { ...data, radius: 10 }, public: false, mine: true }));
  await until(() => expect($('.sheet')?.textContent).toContain('Поделиться темой'));
  // The answer has radius 10 where 9 was sent, which shows whose value is used. The editor has
  // closed.
  expect([stack.length, settings.customTheme?.radius, settings.wallpaper]).toEqual([0, 10, 'night']);
});

test('a theme turned light has a light ground, and its own colours again when it is turned back', () => {
  editTheme({ name: 'Моя тема', data: PRESETS.ocean });
  const ground = () => $<HTMLInputElement>('[name="bg"]')!.value;
  const shown = () => $('.th-live .th-mock')!.dataset.theme;
  expect([ground(), shown()]).toEqual([PRESETS.ocean.bg, 'dark']);
  button('Светлая').click();
  expect(shown()).toBe('light');
  // Changed while the theme is light, to see what happens to it on the way back.
  write('accent', '#ff0000');
  button('Тёмная').click();
  // The old background returns, but the accent stays the one chosen last: turning back restores
  // the grounds and texts, not the accent.
  expect([ground(), shown(), $<HTMLInputElement>('[name="accent"]')!.value]).toEqual([PRESETS.ocean.bg, 'dark', '#ff0000']);
});

test('the quick way shows the colour that the application has, until another is chosen', () => {
  const shown = () => $$('.th-builder .th-sample').at(-1)!.style.getPropertyValue('--accent').toLowerCase();
  themeBuilder();
  expect(shown()).toBe('#ff6a00');
  $('[data-value="#34c759"]')!.click();
  expect(shown()).toBe('#34c759');
  // Closed so that the next call builds the page anew from the settings.
  closeAllPages();
  saveSettings({ customTheme: { ...PRESETS.ocean } });
  themeBuilder();
  // The sample has to match the accent as `themeLook` gives it, which may differ from the one in
  // the preset.
  expect(shown()).toBe(themeLook(PRESETS.ocean).vars['--accent'].toLowerCase());
});

test('the quick way: each choice holds at once, the gradient with its button, and all of it can be undone', () => {
  themeBuilder();
  // `beforeEach` leaves the radius and the own accent unset, so these are the values the fields
  // start with.
  expect([$<HTMLInputElement>('[name="accent"]')!.value, $<HTMLInputElement>('[name="radius"]')!.value]).toEqual(['#7c5cff', '18']);
  $('[data-value="#34c759"]')!.click();
  write('radius', '26');
  write('angle', '355');
  // The colour and radius are in the settings without any saving, but turning the gradient doesn't
  // change the wallpaper yet.
  expect([settings.accent, settings.customAccent, settings.bubbleRadius, settings.wallpaper]).toEqual(['custom', '#34c759', 26, 'vantiro']);
  button('Поставить как обои').click();
  // The angle typed above is the last part of the value.
  expect(settings.wallpaper).toBe('grad:#5e5ce6,#ff2d92,355');
  button('Сбросить').click();
  // Undoing sets the radius to 18 rather than leaving it unset as before the test.
  expect([settings.accent, settings.customAccent, settings.bubbleRadius, settings.wallpaper]).toEqual([
    'vantiro',
    undefined,
    18,
    'vantiro',
  ]);
});

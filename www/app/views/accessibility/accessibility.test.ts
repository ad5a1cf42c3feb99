/*
 * Operates the accessibility page as a user would, with slider events and clicks, then reads the
 * saved settings and the styles that the browser computes. The real style sheet and the theme
 * module are loaded, since sizes, line breaks and colours depend on them.
 */
import { beforeEach, expect, test } from 'vitest';
import { saveSettings, settings } from '#core/settings';
import { until } from '#core/standin';
import '/www/styles/index.css';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import '#kit/theme';
import { contrast } from '#kit/themelook';
import { a11yPage } from './page';

const slider = (name: string) => $<HTMLInputElement>(`[name="${name}"]`)!;
const move = (name: string, value: number, ...events: string[]) => {
  // Setting the value from code fires no event, so the listed events alone decide which stage of a
  // drag the page sees.
  slider(name).valueAsNumber = value;
  for (const event of events) slider(name).dispatchEvent(new Event(event, { bubbles: true }));
};
const row = (text: string) => $$('.page .item').find(({ textContent }) => textContent!.includes(text))!;
/**
 * Values of the checked options in page order: the interface size, if a preset matches it, then
 * the data saver.
 */
const chosen = () =>
  $$('.page [role="radio"]')
    .filter(({ ariaChecked }) => ariaChecked === 'true')
    .map(({ dataset }) => dataset.value);
const sampleSize = () => getComputedStyle($('.access-sample')!).fontSize;

// Settings outlive a test, so each one starts from the same values, with no page left open.
beforeEach(() => {
  closeAllPages();
  document.body.innerHTML = '<div id="app"></div>';
  saveSettings({ uiScale: 100, fontSize: 16, dataSaver: 'off', contrast: false, reduceMotion: false, customTheme: null });
});

test('the interface grows when the slider is let go, and its sample before; messages grow at every step', () => {
  a11yPage();
  move('uiScale', 150, 'input');
  // During the drag only the sample grows, to 24px, one and a half times 16px. The saved scale is
  // still 100.
  expect([settings.uiScale, sampleSize(), $('output')!.textContent]).toEqual([100, '24px', '150%']);
  // Another setting changes while the finger is on the slider.
  saveSettings({ contrast: true });
  // Saving another setting must not throw the slider back to the saved 100.
  expect([settings.uiScale, sampleSize(), $('output')!.textContent, slider('uiScale').value]).toEqual([100, '24px', '150%', '150']);
  move('uiScale', 150, 'change');
  // The whole page is larger now, so the sample needs no size of its own.
  expect([settings.uiScale, document.body.style.zoom, $('.access-sample')!.style.fontSize, chosen()]).toEqual([
    150,
    '1.5',
    '',
    ['150', 'off'],
  ]);
  // Sizes in `--vw` still fit the window.
  $('.access-sample')!.style.cssText = 'width: calc(80 * var(--vw)); max-width: none; flex: none';
  // A zoom of 1.5 would make this 120% of the window if `--vw` didn't allow for it.
  expect($('.access-sample')!.getBoundingClientRect().width).toBeCloseTo(innerWidth * 0.8, 0);
  $('[data-value="85"]')!.click();
  // A preset is saved on the click and moves the slider along.
  expect([settings.uiScale, slider('uiScale').value]).toEqual([85, '85']);
  // Unlike the interface size, the message size is saved on `input`, before the slider is let go.
  move('fontSize', 24, 'input');
  expect([settings.fontSize, document.documentElement.style.getPropertyValue('--fs')]).toEqual([24, '24px']);
});

test('the largest letters break no word beside a button', () => {
  $('#app')!.innerHTML =
    '<div class="list"><div class="item"><span class="tile"></span><span class="grow">Сообщения</span><button class="btn small">Очистить</button></div></div>';
  const word = document.createRange();
  word.selectNodeContents($('.grow')!);
  for (const uiScale of [100, 150]) {
    saveSettings({ uiScale });
    // A range has a rectangle for each line its text takes, so a single one means that the word
    // wasn't broken.
    expect(word.getClientRects(), String(uiScale)).toHaveLength(1);
  }
});

test('contrast makes the colours of a theme clearer too; the page tells whether data are saved', async () => {
  saveSettings({ customTheme: { accent: '#ff0000', bg: '#000000', text2: '#333333' } });
  a11yPage();
  // Until the theme has set the colour, black on black gives the lowest contrast, 1, and the wait
  // goes on.
  const onGround = () => contrast(document.documentElement.style.getPropertyValue('--text2') || '#000000', '#000000');
  // The theme's own `#333333` on black reaches only about 1.7, so the colour is already lightened
  // without the setting. High contrast then raises it from between 4.5 and 7 to above 7.
  await until(() => expect(onGround()).toBeGreaterThan(4.5));
  expect(onGround()).toBeLessThan(7);
  row('Высокая контрастность').click();
  await until(() => expect(onGround()).toBeGreaterThan(7));
  expect($$('.note').at(-1)!.textContent).toContain('Сейчас экономия не действует.');
  row('Всегда').click();
  expect([settings.dataSaver, $$('.toast').at(-1)!.textContent]).toEqual(['always', 'Экономия трафика включена']);
  // The note follows the setting while the page stays open.
  expect($$('.note').at(-1)!.textContent).toContain('Экономия сейчас включена');
});

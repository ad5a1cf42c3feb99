/*
 * Takes the focus away in a small page of rows, by removing, redrawing, hiding or disabling what
 * has it, and checks which element has it afterwards. Each test starts from a fresh page where the
 * `accept` button of the row `Лена` is focused. Most expectations poll, because the focus is
 * passed on from a `MutationObserver` or an animation frame, after the change itself has returned.
 */
import '/www/styles/index.css';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { busy, onActs } from './actions';
import { confirmDlg } from './dialog';
import { $, $$, fill, type Html, h, html } from './html';
import { redraw } from './redraw';

/**
 * `act` is both the action and the text of the second button. The first one is `call` in each row,
 * so a wrong successor is always within reach.
 */
const person = (name: string, act = 'accept') =>
  html`<div class="item" data-id="${name}"><span class="grow">${name}</span><button data-act="call">Позвонить</button><button data-act="${act}">${act}</button></div>`;

let app: HTMLElement;
const draw = (...rows: Html[]) => fill($('.list', app)!, html`${rows}`);
const focused = () => document.activeElement as HTMLElement;
/** The row with the focus, and the button in it. */
const place = () => [focused().closest<HTMLElement>('.item')?.dataset.id, focused().dataset.act];

beforeEach(() => {
  app = h(
    html`<div id="app"><section class="page" aria-label="Заявки"><button data-act="call">Позвонить</button><div class="list"></div></section></div>`,
  );
  document.body.append(app);
  draw(...['Глеб', 'Лена', 'Соня'].map((name) => person(name)));
  $('[data-id="Лена"] [data-act="accept"]', app)!.focus();
});
afterEach(() => app.remove());

// In the third case the old neighbour `Соня` is looked up by `data-id` among the new rows, so it
// wins although `Глеб` stands first. In the last case `Лена` has no `accept` any more, so the row
// itself is focused and `act` is undefined.
test.each([
  ['the row goes: its neighbour has it', () => $('[data-id="Лена"]', app)!.remove(), ['Соня', 'accept']],
  ['the list is built anew: the same button', () => draw(person('Вера'), person('Лена')), ['Лена', 'accept']],
  ['the list is built anew without the row', () => draw(person('Глеб'), person('Соня')), ['Соня', 'accept']],
  [
    'the row goes, and then all that is around it',
    () => {
      // Taken before the row goes, as both removals must reach the observer in one batch. The
      // row's old parent has left the page too, so the search climbs to the removal of the list
      // and finds `Вера` in what replaced it.
      const list = $('.list', app)!;
      $('[data-id="Лена"]', app)!.remove();
      list.replaceWith(h(html`<div class="list">${person('Вера')}</div>`));
    },
    ['Вера', 'accept'],
  ],
  ['the row offers something else now: the row itself', () => draw(person('Лена', 'remove')), ['Лена', undefined]],
])('%s', async (_, change, expected) => {
  change();
  await expect.poll(place).toEqual(expected);
});

test('where a message goes, the next one has the focus', async () => {
  const message = (name: string) =>
    html`<div data-id="${name}"><div class="bubble" role="group" tabindex="-1" aria-label="${name}">${name}</div></div>`;
  // The bubbles have no `data-act`. They count as alike through `role="group"`, and what follows
  // comes before what precedes: `Пока`, not `Привет`.
  draw(...['Привет', 'Как дела?', 'Пока'].map(message));
  $('[aria-label="Как дела?"]', app)!.focus();
  $('[data-id="Как дела?"]', app)!.remove();
  await expect.poll(() => focused().ariaLabel).toBe('Пока');
});

test('where no other row has such a button, the next row has the focus as a whole', async () => {
  draw(person('Глеб', 'call'), person('Лена', 'cancel'), person('Соня', 'call'));
  $('[data-act="cancel"]', app)!.focus();
  $('[data-id="Лена"]', app)!.remove();
  await expect.poll(place).toEqual(['Соня', undefined]);
});

// The article has no `data-id`, so only the place the button was removed from leads to it. The
// last expectation doesn't poll: the focus must be settled when `redraw` returns.
test('a button that goes leaves the focus with its row, whatever the row is called', async () => {
  fill($('.list', app)!, html`<article aria-label="Запись"><p>Начало</p><button data-act="whole">Показать полностью…</button></article>`);
  $('[data-act="whole"]', app)!.focus();
  $('[data-act="whole"]', app)!.remove();
  await expect.poll(() => focused().ariaLabel).toBe('Запись');
  redraw($('.list', app)!, html`<article aria-label="Запись Сони"><p>Вся запись</p></article>`);
  expect(focused().ariaLabel).toBe('Запись Сони');
});

test('after a question about it, what was pressed has the focus again', async () => {
  onActs(app, { accept: (button) => busy(button, () => confirmDlg('Принять?')) });
  await userEvent.keyboard('{Enter}');
  $$('.modal-foot > button')[0].click();
  await expect.poll(place).toEqual(['Лена', 'accept']);
});

// Emptying the list leaves no row to go to. The page's own `call` button still stands beside the
// list, and if it got the focus, the second Enter would put `call` into `done`.
test('nothing that acts differently gets the focus: a second Enter sets off nothing', async () => {
  const done: string[] = [];
  onActs(app, {
    call: () => done.push('call'),
    accept: (button) => busy(button, async () => draw()),
  });
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => focused().ariaLabel).toBe('Заявки');
  await userEvent.keyboard('{Enter}');
  expect(done).toEqual([]);
});

// Hiding removes no node, so the observer sees nothing. The browser drops the focus, and the
// `focusout` listener finds the nearest usable element around it.
test('what is hidden under the focus leaves it in its row, and with the row in that part of the screen', async () => {
  focused().hidden = true;
  await expect.poll(place).toEqual(['Лена', undefined]);
  $('.list', app)!.hidden = true;
  await expect.poll(() => focused().ariaLabel).toBe('Заявки');
});

test('an open dialog is all that there is, is read out with its text, and leads back to what stands there by now', async () => {
  const answer = confirmDlg('Подключить Premium?', 'Спишется 499 ₽');
  const dialog = $('.modal')!;
  expect($(`#${dialog.getAttribute('aria-describedby')}`)!.textContent).toBe('Спишется 499 ₽');
  expect($('.page', app)!.ariaHidden).toBe('true');
  // The row that opened the dialog goes while the dialog is open, so closing must lead to its
  // successor in `Глеб`.
  draw(person('Глеб'));
  $$('button', dialog)[0].click();
  await answer;
  expect($('.page', app)!.ariaHidden).toBe(null);
  expect(place()).toEqual(['Глеб', 'accept']);
});

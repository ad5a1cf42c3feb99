/*
 * Opens sheets, dialogs, toasts, banners and a panel in a real browser and checks what each
 * answers, where the focus goes and what lies on top. Most tests start a layer, keep its promise,
 * press a button or take a back step, and then await the answer. Every test gets a fresh `#app`,
 * but the overlay stack is module state that outlives it. Sheets and dialogs are therefore closed
 * in the test that opens them, since a leftover would catch the next `handleBack`.
 */
import '/www/styles/index.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ApiError } from '#core/api';
import { busy } from './actions';
import { banner } from './banner';
import { confirmDlg, modal, promptDlg } from './dialog';
import { $, $$, h, html } from './html';
import { handleBack } from './pages';
import { openPanel } from './panel';
import { switchRow } from './rows';
import { actionSheet } from './sheet';
import { awake } from './testing';
import { toast } from './toast';

// `appRoot` looks up `#app` on each call, so layers land in this element and leave the document
// with it. The live region notices that it is disconnected and is built anew.
beforeEach(() => document.body.append(h(html`<div id="app"><button id="opener">Открыть</button></div>`)));
afterEach(() => $('#app')!.remove());

/** Presses the button with this text in the newest sheet or dialog. */
const press = (label: string): void =>
  $$('.action, .modal .btn')
    .findLast((button) => button.textContent!.includes(label))!
    .click();

test('an action answers its value, its label without one, and null when dismissed', async () => {
  // The value 0 must come back as 0 and not count as missing. The list may hold null and false
  // between its entries, and the label with `<b>` is answered as the plain string.
  const items = [{ label: 'Ноль', value: 0 }, null, false as const, { label: 'Имя <b>', sub: 'ещё' }];
  for (const [label, answer] of [
    ['Ноль', 0],
    ['Имя', 'Имя <b>'],
  ] as const) {
    const picked = actionSheet<number>(items, 'Список');
    press(label);
    expect(await picked).toBe(answer);
  }
  // Even a sheet without entries can be left with a back step, and then answers null.
  const nothing = actionSheet([]);
  handleBack();
  expect(await nothing).toBeNull();
});

test('the second half of a double tap does nothing with what has come under the finger: a sheet, or what was beneath one', async () => {
  document.documentElement.classList.add('no-anim');
  const opener = $('#opener')!;
  // The opener fills the bottom 200 px, so that what opens there comes up under the same point.
  opener.style.cssText = 'position:fixed;inset:auto 0 0;height:200px';
  const heard = vi.fn();
  const open = vi.fn(() => void actionSheet(['Первое', 'Второе'].map((label) => ({ label }))).then(heard));
  opener.addEventListener('click', open);
  // `force` skips the check that the target can receive the click, because the second click may
  // land on another layer.
  await userEvent.dblClick(opener, { force: true });
  await new Promise(requestAnimationFrame);
  // One opening and no answer: the second click neither opened another sheet nor chose an entry.
  expect([open.mock.calls.length, heard.mock.calls.length]).toEqual([1, 0]);
  // Now the first click closes the sheet, and the second falls on the opener beneath, which must
  // not open it again.
  await userEvent.dblClick($$('.action').at(-1)!, { force: true });
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith('Второе'));
  expect(open).toHaveBeenCalledOnce();
  document.documentElement.classList.remove('no-anim');
});

test('a dialog answers what was pressed', async () => {
  const ask = () =>
    modal<string>({
      title: 'Вопрос',
      buttons: [{ label: 'Без ответа', value: null }, { label: 'Ярлык' }, { label: 'Сбор', collect: () => 'собрано' }],
    });
  // A null value is an answer of its own and doesn't fall back to the label. Only a button without
  // `value` and `collect` answers its label.
  for (const [label, answer] of [
    ['Без ответа', null],
    ['Ярлык', 'Ярлык'],
    ['Сбор', 'собрано'],
  ] as const) {
    const answered = ask();
    press(label);
    expect(await answered).toBe(answer);
  }
  const sure = confirmDlg('Удалить?', '', 'Удалить', true);
  const ground = $$('.backdrop').at(-1)!;
  // The dialog isn't visible yet.
  ground.click();
  // The early click must have left the question open. The same click answers null once the
  // backdrop has its `show` class.
  await vi.waitFor(() => expect(ground.matches('.show')).toBe(true));
  expect($$('.modal').at(-1)!.role).toBe('dialog');
  ground.click();
  expect(await sure).toBeNull();

  // The quote and the tag would break out of the `value` attribute if the initial text weren't
  // escaped.
  const name = promptDlg('Имя', '"><i>', 'Название');
  const field = $<HTMLInputElement>('.modal:last-of-type input')!;
  expect(field.value).toBe('"><i>');
  // Spaces alone are trimmed to an empty string, which still differs from the null of a dismissed
  // dialog.
  field.value = '   ';
  press('Готово');
  expect(await name).toBe('');
});

// The dangerous button comes first, yet Enter has to press the primary one. The switch starts off,
// so one tap on its row answers 'true' and two answer 'false'.
test('Enter goes on and never deletes; a switch turns over wherever its row is tapped', async () => {
  const ask = () =>
    modal<string | null>({
      html: html`<input value="Набор">${switchRow('shown', 'Показывать', false)}`,
      buttons: [
        { label: 'Удалить', cls: 'danger' },
        { label: 'Сохранить', cls: 'primary', collect: (dialog) => $('[role="switch"]', dialog)!.ariaChecked },
      ],
    });
  for (const [taps, answer] of [
    [1, 'true'],
    [2, 'false'],
  ] as const) {
    const answered = ask();
    for (let tap = 0; tap < taps; tap++) $$('.modal .item').at(-1)!.click();
    $$('.modal input').at(-1)!.focus();
    await awake();
    await userEvent.keyboard('{Enter}');
    expect(await answered).toBe(answer);
  }
});

test('the key that has opened a question doesn’t answer it while it is held down', async () => {
  const answered = promptDlg('Причина', 'Спам');
  // `dispatchEvent` returns false when a listener has called `preventDefault`, so the result tells
  // whether the dialog swallowed the key.
  const key = (type: string, repeat = false) =>
    $$('.modal input')
      .at(-1)!
      .dispatchEvent(new KeyboardEvent(type, { key: 'Enter', repeat, bubbles: true, cancelable: true }));
  for (let times = 0; times < 3; times++) expect(key('keydown', true)).toBe(false);
  // A closed dialog turns inert at once, so this shows that the repeated keydowns haven't answered
  // it.
  expect($$('.modal').at(-1)!.inert).toBe(false);
  // Only after the key is released does a new keydown count as an answer.
  key('keyup');
  key('keydown');
  expect(await answered).toBe('Спам');
});

test('a refused answer leaves the dialog open, with what was typed and the reason', async () => {
  let tries = 0;
  // The first call throws and the second succeeds. The name in the message proves that the
  // collected text reached `send`.
  const send = async (name: string) => {
    if (++tries === 1) throw new ApiError(`${name}: неверный пароль`, 403);
  };
  const collect = (dialog: HTMLElement) => $<HTMLInputElement>('input', dialog)!.value;
  const answered = modal<string>({ html: html`<input value="тот">`, buttons: [{ label: 'Сменить', cls: 'primary', collect, send }] });
  press('Сменить');
  await vi.waitFor(() => expect($('.modal [role="alert"]')?.textContent).toBe('тот: неверный пароль'));
  press('Сменить');
  expect(await answered).toBe('тот');
});

test('a sheet that comes after a picture was opened lies above it, and what is beneath takes no press', async () => {
  const picture = h(html`<div style="position:fixed;inset:0;z-index:70"></div>`);
  const { close } = openPanel(picture, { whole: true, leave: 0 });
  void actionSheet([{ label: 'Первое' }]);
  // A point 5 px below the top edge lies above the sheet itself, so it hits the backdrop, or the
  // picture if the order were wrong.
  const at = () => document.elementFromPoint(innerWidth / 2, 5);
  // The sheet isn't visible yet.
  expect(at()?.matches('.backdrop')).toBe(true);
  await vi.waitFor(() => expect($$('.sheet').at(-1)!.matches('.show')).toBe(true));
  expect(at()?.nextElementSibling).toBe($$('.sheet').at(-1));
  // The back step takes the sheet, which is topmost; the panel is closed by its own function.
  handleBack();
  close();
});

test('whoever closes a dialog while its answer is on the way hears what became of it', async () => {
  for (const [status, answer] of [
    [200, 'да'],
    [403, null],
  ] as const) {
    // `send` puts its resolver here, so the test decides when the answer arrives: after the back
    // step, while the dialog is already being closed.
    let arrive = () => {};
    const send = () =>
      new Promise<void>((done, fail) => {
        arrive = () => (status === 200 ? done() : fail(new ApiError('Нельзя', status)));
      });
    const answered = modal<string>({ title: 'Отправить?', buttons: [{ label: 'Да', value: 'да', send }] });
    press('Да');
    handleBack();
    arrive();
    // A successful send still answers 'да' although the user has left; a refused one answers null,
    // as if dismissed.
    expect(await answered).toBe(answer);
  }
});

test('a button that waited for what its sheet shows has the focus again when the sheet closes', async () => {
  const opener = $('#opener')!;
  opener.focus();
  let picked: Promise<unknown> | undefined;
  await busy(opener, async () => {
    // The sheet opens two frames after the press, while `busy` still holds the button, so the
    // focus has to be remembered from before.
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    picked = actionSheet([{ label: 'Первое' }]);
  });
  press('Первое');
  await picked;
  expect(document.activeElement).toBe(opener);
});

test('a dialog takes the focus, gives it back and leaves nothing behind', async () => {
  document.documentElement.classList.add('no-anim');
  const opener = $('#opener')!;
  opener.focus();
  const before = $('#app')!.childElementCount;
  // Three dialogs lie on top of each other. Each has to hand the focus down when it closes, until
  // the last one returns it to the opener.
  const answers = [1, 2, 3].map(() => promptDlg('Имя'));
  expect(document.activeElement).toBe($$('.modal input').at(-1));
  // From the browser's toolbar, Tab enters at the top of the page.
  opener.focus();
  // Focus that lands beneath the dialogs is sent to the topmost dialog itself, not to its field.
  expect(document.activeElement).toBe($$('.modal').at(-1));
  for (const _ of answers) handleBack();
  expect(document.activeElement).toBe(opener);
  await Promise.all(answers);
  expect($('#app')!.childElementCount).toBe(before);
  document.documentElement.classList.remove('no-anim');
});

test('what was confirmed happens with the press; while the dialog leaves, it is none any more', async () => {
  // Only `setTimeout` is faked, which `moveOut` uses to remove the layer. The dialog stays in the
  // document until the clock is advanced.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const sure = confirmDlg('Удалить?', '', 'Удалить', true);
  const dialog = $$('.modal').at(-1)!;
  press('Удалить');
  // Right after the press the dialog is still drawn, but it is inert and has lost its role and
  // name.
  expect([dialog.isConnected, dialog.inert, dialog.role, dialog.ariaLabel]).toEqual([true, true, null, null]);
  expect(await sure).toBe(true);
  expect(dialog.isConnected).toBe(true);
  vi.advanceTimersByTime(300);
  expect(dialog.isConnected).toBe(false);
  vi.useRealTimers();
});

test('several toasts stand above each other, the same words only once', async () => {
  for (const text of ['Нет соединения', 'Скопировано', 'Нет соединения']) toast(text, 300);
  // Without `--lift` the parse gives NaN, and `NaN > 0` is false, so a toast without a lift counts
  // as standing at the bottom.
  const lift = (line: HTMLElement) => Number.parseInt(line.style.getPropertyValue('--lift'), 10);
  // The repeated text remains once, as the newest toast at the bottom, and the other stands above
  // it.
  expect($$('.toast').map((line) => [line.textContent, lift(line) > 0])).toEqual([
    ['Скопировано', true],
    ['Нет соединения', false],
  ]);
  await expect.poll(() => $$('.toast').length).toBe(0);
});

test('in a conversation, a toast covers no notice, whichever comes first', async () => {
  $('#app')!.append(h(html`<section class="page"><div class="msgs"></div></section>`));
  // The random number keeps the texts different, since equal toasts would be merged. One toast
  // comes before the banner and one after it, which covers both orders.
  for (const show of [toast, (text: string) => banner(html`<b>${text}</b>`), toast]) show(`Марина ${Math.random()}`);
  await expect.poll(() => $$('.toast.show, .banner.show').length).toBe(3);
  // Positions measured during a transition would be those of a layer still moving.
  await Promise.all(document.getAnimations().map(({ finished }) => finished));
  const { bottom } = $('.banner')!.getBoundingClientRect();
  for (const line of $$('.toast')) expect(line.getBoundingClientRect().top).toBeGreaterThanOrEqual(bottom);
});

test('a notice that leads somewhere can be reached and opened with the keyboard', async () => {
  const opened = vi.fn();
  $('#opener')!.focus();
  banner(html`<b>Марина</b>`, opened);
  await userEvent.tab();
  expect(document.activeElement?.textContent).toBe('Марина');
  await awake();
  await userEvent.keyboard('{Enter}');
  expect(opened).toHaveBeenCalledOnce();
});

test('a notice that asks stays until it is answered; others come below it', async () => {
  const gone = vi.fn();
  const hide = banner(html`<button>Отклонить</button>`, () => {}, { asks: true, onGone: gone, lasts: 30_000 });
  for (const name of ['Марина', 'Илья']) banner(html`<b>${name}</b>`);
  const shown = () => $$('.banner.show').map(({ textContent }) => textContent?.trim());
  // The second name takes the place of the first, while the notice with the question stays.
  await expect.poll(shown).toEqual(['Отклонить', 'Илья']);
  // A negative lift moves the later notice down, below the one that asks.
  expect(Number.parseInt($$('.banner')[1].style.getPropertyValue('--lift'), 10)).toBeLessThan(0);
  expect(gone).not.toHaveBeenCalled();
  hide();
  // `onGone` runs once, and only when the notice is taken away.
  expect(gone).toHaveBeenCalledOnce();
});

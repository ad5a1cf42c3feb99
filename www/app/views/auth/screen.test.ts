/*
 * Drives the sign-in screen in a browser page, with `fetch` replaced so that no request leaves it.
 * Requests collect in `asked` and stay open until a test calls `answer`, so the test decides
 * whether an answer comes before or after a click. The token `mine` is the account that is already
 * in; comparing `token` with it shows whether the screen has changed accounts. Cleaning up removes
 * the page root and the stored keys.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ls } from '#core/ls';
import { setToken, storedToken, token } from '#core/net/session';
import { $, h, html } from '#kit/html';
import { handleBack } from '#kit/pages';
import { showAuth } from './screen';

const complete = vi.fn();
let asked: { path: string; token?: string; body: Record<string, unknown>; answer: (data: object, status?: number) => void }[];

beforeEach(async () => {
  document.body.append(h(html`<div id="app"></div>`));
  asked = [];
  vi.spyOn(window, 'fetch').mockImplementation(
    (address, init) =>
      new Promise((done) => {
        asked.push({
          path: new URL(String(address), location.href).pathname,
          token: (init?.headers as Record<string, string> | undefined)?.Authorization,
          body: JSON.parse(String(init?.body)),
          answer: (data, status = 200) => done(Response.json(data, { status })),
        });
      }),
  );
  await setToken('mine');
});
afterEach(async () => {
  $('#app')!.remove();
  vi.restoreAllMocks();
  complete.mockReset();
  // A kept `vq_ref` would count as the next test's invitation, and `code_asked` would open a code
  // step over the form.
  localStorage.removeItem('vq_ref');
  ls.del('code_asked');
  await setToken(null);
});

/**
 * Sets the values without an `input` event, so the strength meter doesn't react; the screen reads
 * the fields when the form is sent. Hidden fields are filled too.
 */
const type = (fields: Record<string, string>) => {
  for (const [name, value] of Object.entries(fields)) $<HTMLInputElement>(`[name="${name}"]`)!.value = value;
};
const press = (id: string) => $(`[data-id="${id}"]`)!.click();
/**
 * The password has to satisfy `pwProblem`, or a sign-up would show an error and send no request.
 */
const person = { username: 'vera', password: 'Синий-чайник-7', email: 'vera@mail.example' };

// The answers take three ways through `submit`: to `done`, to `profileStep` and to `askCode`. On
// each way `over` is checked before a token is stored or a step is shown.
test.each([
  ['a sign-in', false, { token: 'other', user: { id: 2 } }],
  ['a sign-up', true, { token: 'other' }],
  ['a second step', false, { need_2fa: true, ticket: 't' }],
])('closing the screen calls %s off', async (_, register, answer) => {
  showAuth(complete, { closable: true, title: 'Новый аккаунт' });
  if (register) press('swap');
  type(person);
  press('submit');
  await vi.waitFor(() => expect(asked.length).toBe(1));
  press('close');
  asked[0].answer(answer);
  await vi.waitFor(() => expect($('.auth')).toBeNull());
  expect(complete).not.toHaveBeenCalled();
  expect(token).toBe('mine');
});

test('an account that is added by a sign-up exists before its profile does: the page beneath keeps its own, and closing finishes the change', async () => {
  showAuth(complete, { closable: true });
  press('swap');
  type(person);
  press('submit');
  await vi.waitFor(() => expect(asked.length).toBe(1));
  asked[0].answer({ token: 'other' });
  const step = await vi.waitUntil(() => $<HTMLFormElement>('.auth-step'));
  step.first.value = 'Вера';
  $('[data-value="f"]', step)!.click();
  step.requestSubmit();
  await vi.waitFor(() => expect(asked[1]?.token).toBe('Bearer other'));
  expect([token, await storedToken()]).toEqual(['mine', 'other']);
  // The profile isn't saved, so no user is known at closing, and `complete` gets undefined in its
  // place.
  asked[1].answer({ error: 'Позже' }, 503);
  press('close');
  expect(complete).toHaveBeenCalledExactlyOnceWith(undefined, 'other');
});

test('over the application the screen is a dialog, and Escape takes one step', async () => {
  const opener = h(html`<button>Добавить аккаунт</button>`);
  $('#app')!.append(opener);
  opener.focus();
  showAuth(complete, { closable: true, title: 'Добавить аккаунт' });
  const dialog = $('[role="dialog"][aria-label="Добавить аккаунт"]')!;
  const fields = () => dialog.contains(document.activeElement);
  expect(fields()).toBe(true);
  // Twenty presses are more than the dialog has controls, so a focus that could leave would have
  // left.
  for (let at = 0; at < 20; at++) await userEvent.tab();
  expect(fields(), 'the focus stays in it').toBe(true);
  type(person);
  press('submit');
  await vi.waitFor(() => expect(asked.length).toBe(1));
  asked[0].answer({ need_2fa: true, ticket: 't', totp: true });
  await vi.waitFor(() => expect($('.auth-step')).not.toBeNull());
  // The first step back belongs to the overlay of the code step: the step goes, and the focus
  // returns to the form. The second one closes the dialog.
  handleBack();
  expect([$('.auth-step'), fields(), dialog.inert]).toEqual([null, true, false]);
  handleBack();
  expect([document.activeElement, dialog.inert]).toEqual([opener, true]);
});

// Only Latin letters, digits and underscores stay, so `an-na_1!` gives `anna_1`, and 40 letters
// are cut to 32. An empty code in the address counts as none, and the kept `boris` is used.
test.each([
  ['?ref=an-na_1!', null, 'anna_1'],
  [`?ref=${'a'.repeat(40)}`, 'boris', 'a'.repeat(32)],
  ['?ref=', 'boris', 'boris'],
  ['', null, ''],
])('with the address %s and %j from before, the newcomer was invited by "%s"', async (search, kept, name) => {
  const address = location.href;
  history.replaceState(null, '', location.pathname + search);
  if (kept) localStorage.setItem('vq_ref', kept);
  showAuth(complete);
  // The code was read while the screen was built, so the address can be restored before the form
  // is sent.
  history.replaceState(null, '', address);
  press('swap');
  type(person);
  press('submit');
  await vi.waitFor(() => expect(asked.length).toBe(1));
  expect(asked[0].body).toMatchObject({ ...person, ref: name });
  expect(localStorage.getItem('vq_ref') ?? '').toBe(name);
  expect($('.auth-ref')?.textContent ?? '').toContain(name);
});

test('Enter sends the second step, and after a wrong code the focus is where it was', async () => {
  showAuth(complete);
  type(person);
  press('submit');
  await vi.waitFor(() => expect(asked.length).toBe(1));
  asked[0].answer({ need_2fa: true, ticket: 't', totp: true });
  const step = await vi.waitUntil(() => $<HTMLFormElement>('.auth-step'));
  const field = $('input', step)!;
  // The sign-in was `asked[0]`, so round `i` waits for `i + 2` requests and answers number `i +
  // 1`. The hint is emptied before a request goes out, so the text of the first round can't
  // satisfy the second.
  for (const [i, at] of [field, $('.primary', step)!].entries()) {
    at.focus();
    await userEvent.keyboard('{Enter}');
    await vi.waitFor(() => expect(asked.length).toBe(i + 2));
    asked[i + 1].answer({ error: 'Неверный код' }, 403);
    await vi.waitFor(() => expect([$('.hint', step)!.textContent, document.activeElement]).toEqual(['Неверный код', at]));
  }
});

test('a page that is loaded anew while somebody looks for the letter still asks for its code, until they go back', async () => {
  showAuth(complete);
  press('swap');
  type(person);
  press('submit');
  await vi.waitFor(() => expect(asked.length).toBe(1));
  asked[0].answer({ need_email_code: true, ticket: 't', email: person.email });
  await vi.waitFor(() => expect($('.code')).not.toBeNull());

  // Imitates a reload: the element goes without `closeStep`, so the step's signal doesn't fire and
  // the remembered code stays in storage.
  const reload = () => {
    $('.auth')!.remove();
    showAuth(complete);
  };
  reload();
  const field = await vi.waitUntil(() => $<HTMLInputElement>('.code input'));
  expect($('.auth-step')!.textContent).toContain(person.email);
  field.focus();
  // The sixth digit sends the code by itself. This is only the second request, because the step
  // came back from storage and not from another sign-up.
  await userEvent.keyboard('123456');
  await vi.waitFor(() => expect(asked[1].body).toMatchObject({ ticket: 't', code: '123456' }));
  press('back');
  reload();
  expect(ls.get('code_asked')).toBeNull();
});

test('a backup code of digits can be typed on after its first six were refused', async () => {
  showAuth(complete);
  type(person);
  press('submit');
  await vi.waitFor(() => expect(asked.length).toBe(1));
  asked[0].answer({ need_2fa: true, ticket: 't', totp: true });
  await vi.waitFor(() => expect($('.auth-step')).not.toBeNull());
  const field = $<HTMLInputElement>('.auth-step input')!;
  field.focus();
  await userEvent.keyboard('123456');
  await vi.waitFor(() => expect(asked[1].body).toMatchObject({ ticket: 't', code: '123456' }));
  asked[1].answer({ error: 'Неверный код' }, 403);
  await vi.waitFor(() => expect($('.auth-step .hint')!.textContent).toBe('Неверный код'));
  // A plain field isn't selected after an error, so the two digits join the first six, and Enter
  // sends all eight.
  await userEvent.keyboard('78{Enter}');
  expect(asked[2].body.code).toBe('12345678');
});

test('the same code pasted again after a broken connection is sent again, one digit too many is not', async () => {
  showAuth(complete);
  type(person);
  press('submit');
  await vi.waitFor(() => expect(asked.length).toBe(1));
  asked[0].answer({ need_2fa: true, ticket: 't', email: 'v***@mail.example' });
  await vi.waitFor(() => expect($('.code')).not.toBeNull());
  const field = $<HTMLInputElement>('.code input')!;
  field.focus();
  const paste = () => document.execCommand('insertText', false, '123 456');
  // After an error the cells are selected, so the second paste replaces the same digits and has to
  // send them again. With the sign-in counted, attempt 2 makes three requests.
  for (const attempt of [1, 2]) {
    paste();
    expect(asked.length).toBe(attempt + 1);
    asked[attempt].answer({}, 503);
    await vi.waitFor(() => expect($('.auth-step .hint')!.textContent).toBe('Ошибка 503'));
  }
  // Putting the caret at the end removes the selection, so the 7 would be a seventh digit and not
  // a replacement.
  field.setSelectionRange(6, 6);
  await userEvent.keyboard('7');
  expect([field.value, asked.length]).toEqual(['123456', 3]);
});

test('after a new password the second step is asked for before anybody is in', async () => {
  showAuth(complete);
  type({ username: 'vera' });
  press('forgot');
  await vi.waitFor(() => expect(asked.length).toBe(1));
  asked[0].answer({ ticket: 'reset', email: 'v***@mail.example' });
  const step = await vi.waitUntil(() => $<HTMLFormElement>('.auth-step'));
  $<HTMLInputElement>('.code input', step)!.value = '123456';
  $<HTMLInputElement>('[name="password"]', step)!.value = person.password;
  step.requestSubmit();
  await vi.waitFor(() => expect(asked.length).toBe(2));
  asked[1].answer({ need_2fa: true, ticket: 'second', totp: true, email: 'v***@mail.example' });
  await vi.waitFor(() => expect($('.auth-step h2')!.textContent).toBe('Подтвердите вход'));
  // The reset code alone must not store a token: the second step still follows, with a ticket of
  // its own.
  expect([complete.mock.calls.length, token]).toEqual([0, 'mine']);
  $<HTMLInputElement>('.auth-step input')!.value = 'ABCD-EFGH';
  $<HTMLFormElement>('.auth-step')!.requestSubmit();
  await vi.waitFor(() => expect(asked.length).toBe(3));
  expect(asked[2]).toMatchObject({ path: '/api/auth/2fa', body: { ticket: 'second', code: 'ABCD-EFGH' } });
  asked[2].answer({ token: 'other', user: { id: 2 } });
  await vi.waitFor(() => expect(complete).toHaveBeenCalledExactlyOnceWith({ id: 2 }, 'other'));
});

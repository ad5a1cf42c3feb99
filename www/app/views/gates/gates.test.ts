/*
 * Runs the mail gate, the human check and the offer to earn in a real page, with the test playing
 * the service. Each test starts a dialog, takes the request with service.next, answers it and
 * waits for the text or state that follows. The tests share one document and one state.me, so what
 * one leaves behind is there for the next.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { keepMe } from '#core/account/me';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$, h, html } from '#kit/html';
import { awake, tap } from '#kit/testing';
import { showBotcheck } from './botcheck';
import { afterBoot } from './checks';
import { emailGate } from './mail';

beforeAll(() => {
  document.body.append(h(html`<div id="app"></div>`));
  state.me = { id: 1, name: 'Я', email: null };
});

/**
 * Skips an inert gate, so a text left in one that is no longer active doesn't count.
 */
const shown = (text: string) => vi.waitUntil(() => $('.gate:not([inert])')?.textContent.includes(text));

test('where no mail goes out, the gate lets its user pass, once it has said so', async () => {
  const gate = emailGate();
  const field = await vi.waitUntil(() => $<HTMLInputElement>('[name="email"]'));
  // The keyboard types into whatever has the focus, so the test must wait for the field to get it.
  await vi.waitUntil(() => document.activeElement === field);
  await userEvent.keyboard('i@mail.example{Enter}');
  // Two failures in a row: the second must not add another skip button. Only the first round
  // submits again.
  for (const time of [1, 2]) {
    const asked = await service.next('POST /api/me/email');
    expect(asked.body).toEqual({ email: 'i@mail.example' });
    asked.answer({ error: 'Почта не работает', mail_down: true }, 503);
    await shown('Продолжить без почты');
    expect($$('[data-act="skip"]').length).toBe(1);
    if (time === 1) $<HTMLFormElement>('.mail-step')!.requestSubmit();
  }
  $('[data-act="skip"]')!.click();
  expect(await gate).toBe(true);
});

test('a letter that can’t be sent again is said where the user is, and a pasted code needs no button', async () => {
  const gate = emailGate({ closable: true });
  const field = await vi.waitUntil(() => $<HTMLInputElement>('.gate:not([inert]) [name="email"]'));
  field.value = 'i@mail.example';
  field.form!.requestSubmit();
  (await service.next('POST /api/me/email')).answer({ email: 'i@mail.example' });
  await shown('Мы отправили код на i@mail.example');
  $('.gate:not([inert]) [data-act="again"]')!.click();
  (await service.next('POST /api/me/email')).answer({ error: 'Немного подождите' }, 429);
  await shown('Немного подождите');
  // From the code step, Escape leads back to the address with its first text and doesn't close the
  // gate.
  await userEvent.keyboard('{Escape}');
  await shown('На почту приходят коды');
  field.form!.requestSubmit();
  (await service.next('POST /api/me/email')).answer({ email: 'i@mail.example' });
  await shown('Мы отправили код');
  const code = $<HTMLInputElement>('.gate:not([inert]) .code input')!;
  code.focus();
  // Puts the text in at once, as a paste does. The space is dropped, and the full code sends
  // itself without a click on the button.
  document.execCommand('insertText', false, '123 456');
  const confirm = await service.next('POST /api/me/email/confirm');
  expect(confirm.body).toEqual({ code: '123456' });
  confirm.answer({ user: { id: 1, name: 'Я', email: 'i@mail.example', email_verified: true } });
  expect(await gate).toBe(true);
  expect(state.me?.email).toBe('i@mail.example');
});

test('the human check is there once, sends no answer that came too fast for a person, and goes on with the next puzzle', async () => {
  // Both calls come before the first answer; the count at the end proves that only one request
  // went out.
  void showBotcheck();
  void showBotcheck();
  (await service.next('GET /api/botcheck')).answer({ required: true, prompt: 'Выберите животных', items: ['🐶', '🚗', '🦊'] });
  const began = Date.now();
  const done = await vi.waitUntil(() => $<HTMLButtonElement>('.sheet-foot .btn'));
  const [dog, car, fox] = $$('.check-picks button');
  // The car is picked and dropped again, which leaves fox and dog as [2, 0], in the order of the
  // clicks.
  for (const item of [fox, car, dog, car]) item.click();
  expect(done.disabled).toBe(false);
  done.click();
  const asked = await service.next('POST /api/botcheck');
  // The limit is 50 ms below SHORTEST, so a small difference between the two clocks doesn't fail
  // the test.
  expect(Date.now() - began).toBeGreaterThanOrEqual(1250);
  expect(asked.body).toEqual({ picks: [2, 0] });
  asked.answer({ error: 'Неверно', next: { prompt: 'Выберите еду', items: ['🍎', '🚗'] } }, 403);
  await vi.waitUntil(() => $('.check-head b')?.textContent === 'Выберите еду');
  expect([done.disabled, $$('.check-picks [aria-pressed="true"]').length]).toEqual([true, 0]);
  expect(service.count('GET /api/botcheck')).toBe(1);
});

test('who gives the address on another device is let in here too', async () => {
  const gate = emailGate();
  await shown('Привяжите почту');
  // Stands for news from another device: the open gate must end through the change of the profile,
  // without a request of its own.
  keepMe({ ...state.me!, mail_required: false });
  expect(await gate).toBe(true);

  // The answer to the code is lost.
  const change = emailGate({ closable: true });
  const field = await vi.waitUntil(() => $<HTMLInputElement>('.gate:not([inert]) [name="email"]'));
  field.value = 'new@mail.example';
  field.form!.requestSubmit();
  (await service.next('POST /api/me/email')).answer({ email: 'new@mail.example' });
  await shown('Мы отправили код на new@mail.example');
  // No confirm request is answered here. The gate ends because the profile now has the address to
  // which the code was sent.
  keepMe({ ...state.me!, email: 'new@mail.example' });
  expect(await change).toBe(true);
});

test('the offer to earn comes while somebody types or taps: neither is an answer to it', async () => {
  const field = h(html`<input>`);
  $('#app')!.append(field);
  field.focus();
  void afterBoot();
  (await service.next('GET /api/me')).answer({ id: 1, name: 'Я', earn_asked: false });
  const yes = await vi.waitUntil(() => $('.modal.show .btn.primary'));
  // This tap comes too early to count, so the modal must still be there.
  await tap(yes);
  expect($$('.modal:not([inert])')).toHaveLength(1);
  // Enter would press a focused button; the text in the field shows that the offer didn't take the
  // focus.
  await userEvent.keyboard('Привет{Enter}');
  expect([document.activeElement, (field as HTMLInputElement).value]).toEqual([field, 'Привет']);
  await awake();
  // The same tap counts once the modal is awake, and only now does the choice go out.
  await tap(yes);
  await service.next('POST /api/earn/choice');
});

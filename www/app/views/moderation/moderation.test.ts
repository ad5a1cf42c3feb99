import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Chat, User } from '#common/types';
import { service, until } from '#core/standin';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { freshApp, press, shown, toasted } from '#kit/testing';
import { blacklistPage, toggleBlock } from './blocks';
import { muteMember } from './mute';
import { reportSheet } from './report';

const BORIS: User = { id: 5, name: 'Борис', username: 'boris' };

beforeEach(() => freshApp());
afterEach(() => closeAllPages());

// Only a user can be reported as a fake, so that row has nine reasons and the message has eight.
// The message has no title, and its heading ends without a quoted name.
test.each([
  ['user', 'Борис', 'Пожаловаться на пользователя «Борис»', 9],
  ['message', undefined, 'Пожаловаться на сообщение', 8],
] as const)('a report on a %s', async (kind, title, heading, reasons) => {
  const done = reportSheet(kind, 5, title);
  expect([$('.sheet h2')!.textContent, $$('.action').length]).toEqual([heading, reasons]);
  await press('Мошенничество');
  // Blanks alone are trimmed away, so the request below carries an empty comment and is still
  // sent.
  (await shown(() => $<HTMLTextAreaElement>('.modal textarea'))).value = '  ';
  await press('Отправить');
  const request = await service.next('POST /api/reports');
  expect(request.body).toEqual({ kind, id: 5, reason: 'fraud', comment: '' });
  request.answer({ error: 'Слишком много жалоб' }, 429);
  // The text stays in the dialog for another attempt.
  await until(() => expect($('.modal .error')!.textContent).toBe('Слишком много жалоб'));
  // The dialog has survived the refusal, so the same button sends a second request without
  // choosing the reason again.
  await press('Отправить');
  (await service.next('POST /api/reports')).answer({ ok: true });
  await done;
  await toasted('Спасибо! Жалоба отправлена модераторам');
});

test('blocking asks first, unblocking does not, and a failure changes nothing', async () => {
  // The Cancel button ends the call before any request, so there is nothing to answer here.
  const declined = toggleBlock(BORIS, false);
  await press('Отмена');
  expect(await declined).toBeNull();
  const blocked = toggleBlock(BORIS, false);
  await press('Заблокировать');
  (await service.next('POST /api/blocks/5')).answer({ ok: true });
  expect(await blocked).toBe(true);
  // With `true` no dialog opens, so the request comes without a press.
  const failed = toggleBlock(BORIS, true);
  (await service.next('DELETE /api/blocks/5')).answer({ error: 'Не сейчас' }, 500);
  expect(await failed).toBeNull();
});

test('the list of blocked people lets them go', async () => {
  blacklistPage();
  (await service.next('GET /api/blocks')).answer([BORIS]);
  await press('Разблокировать');
  (await service.next('DELETE /api/blocks/5')).answer({ ok: true });
  // Unblocking makes the page load its list again. This second answer is empty and brings up the
  // placeholder.
  (await service.next('GET /api/blocks')).answer([]);
  await vi.waitFor(() => expect($('.page .empty')!.textContent).toContain('Список пуст'));
});

test('a member is silenced with a reason, and heard again without one', async () => {
  const chat = { id: 7, title: 'Маяк' } as Chat;
  const kept = muteMember(chat, BORIS);
  await press('На 1 день');
  // Cancelling at the reason dialog comes after the period was chosen, yet still sends nothing.
  await press('Отмена');
  await kept;
  const silenced = muteMember(chat, BORIS);
  await press('Навсегда');
  (await shown(() => $<HTMLInputElement>('.modal input'))).value = 'Шум';
  await press('Ограничить');
  const first = await service.next('POST /api/chats/7/mute/5');
  // 525 600 minutes are 365 days of 1440 minutes, which is what the "forever" choice sends.
  expect(first.body).toEqual({ minutes: 525_600, reason: 'Шум' });
  first.answer({ ok: true });
  await silenced;
  const lifted = muteMember(chat, BORIS);
  await press('Снять ограничение');
  const second = await service.next('POST /api/chats/7/mute/5');
  // Lifting goes to the same address as muting. Only the negative number tells them apart, and no
  // reason is asked.
  expect(second.body).toEqual({ minutes: -1, reason: '' });
  second.answer({ ok: true });
  await lifted;
  await toasted('Ограничение снято');
});

import { expect, test } from 'vitest';
import { ApiError } from './api';
import { ignore } from './async';
import { choose } from './chosen';
import { isEnding } from './ending';
import { inTurn, wish, wished } from './wishes';

/** Requests that wait for the test to answer them. */
function line() {
  const held: { to: unknown; answer: () => void; refuse: (status?: number) => void }[] = [];
  const send = (to: unknown) => () =>
    new Promise<unknown>((done, fail) =>
      held.push({ to, answer: () => done(to), refuse: (status = 403) => fail(new ApiError('Нельзя', status)) }),
    );
  const next = async () => {
    await expect.poll(() => held.length, { interval: 1 }).toBe(1);
    return held.pop()!;
  };
  return { held, send, next };
}

test('what counts each goes out one by one, whatever becomes of the one before', async () => {
  const { held, send, next } = line();
  const texts = ['раз', 'два', 'три'].map((text) => inTurn('chat', send(text)).catch((error: Error) => error.message));
  const other = inTurn('other chat', async () => 'сразу');
  expect(await other).toBe('сразу');
  expect(held.length).toBe(1);
  (await next()).answer();
  (await next()).refuse();
  (await next()).answer();
  expect(await Promise.all(texts)).toEqual(['раз', 'Нельзя', 'три']);
});

test('the last wish shows at once and wins; what it overtook is not sent', async () => {
  const { send, next, held } = line();
  let record = 'а';
  const shown: string[] = [];
  const to = (value: string) =>
    wish('text', {
      from: wished('text', record),
      to: value,
      async send() {
        await send(value)();
        record = value;
        return value;
      },
      show: () => shown.push(wished('text', record)),
    });
  const wishes = [to('б'), to('в'), to('г')];
  expect(shown).toEqual(['б', 'в', 'г']);
  (await next()).answer();
  const last = await next();
  expect(last.to).toBe('г');
  last.answer();
  expect(await Promise.all(wishes)).toEqual(['б', undefined, 'г']);
  expect(shown).toEqual(['б', 'в', 'г', 'г']);

  // The value is back where it was, so a request would change nothing, or do harm if it toggles.
  const back = [to('д'), to('е'), to('д')];
  (await next()).answer();
  await Promise.all(back);
  expect([record, held.length]).toEqual(['д', 0]);
});

test.each([
  ['a refusal of the last word shows the record again and is told once', [200, 403], 'б', [undefined, 'Нельзя']],
  ['a refusal of what was overtaken is nobody’s error', [403, 200], 'в', [undefined, undefined]],
  ['after a lost answer, even the old value is sent again', [0, 200], 'а', [undefined, undefined]],
] as const)('%s', async (_, answers, end, errors) => {
  const { send, next } = line();
  let record = 'а';
  const to = (value: string) =>
    wish('switch', {
      from: 'а',
      to: value,
      async send() {
        await send(value)();
        record = value;
      },
    }).catch((error: Error) => error.message);
  const wishes = [to('б'), to(answers[0] ? 'в' : 'а')];
  for (const status of answers) {
    const request = await next();
    if (status === 200) request.answer();
    else request.refuse(status);
  }
  expect(await Promise.all(wishes)).toEqual(errors);
  expect(wished('switch', record)).toBe(end);
});

test('of several choices, a request names those that were touched, and how they are to stand', async () => {
  const { send, next } = line();
  const to = (...chosen: string[]) =>
    choose('reactions', { from: ['👍'], to: chosen, send: (on, off) => send({ on, off })() }).catch((error: Error) => error.message);
  const taps = [to('👍', '❤️'), to('❤️'), to('❤️', '🔥')];
  const first = await next();
  expect(first.to).toEqual({ on: ['❤️'], off: [] });
  // Nobody knows whether the first request arrived, so the next one names all choices.
  first.refuse(0);
  const last = await next();
  expect(last.to).toEqual({ on: ['❤️', '🔥'], off: ['👍'] });
  last.answer();
  await Promise.all(taps);
});

test('what waits goes out when the page ends, in its order: the last of each wish, and all that counts by itself', async () => {
  const { send, held } = line();
  const set = (to: string) => void wish('mood', { from: 'а', to, send: send(to) });
  for (const to of ['б', 'в', 'а']) set(to);
  for (const text of ['раз', 'два', 'три']) void inTurn('talk', send(text));
  expect(held.map(({ to }) => to)).toEqual(['б', 'раз']);
  dispatchEvent(new Event('pagehide'));
  await Promise.resolve();
  // Nobody knows whether the first request arrived: the way back has to be sent, too.
  expect(held.map(({ to }) => to)).toEqual(['б', 'раз', 'а', 'два', 'три']);
});

test('a value on its way when the page ends is sent once more: the browser breaks its request off just before', async () => {
  await expect.poll(isEnding).toBe(false);
  const { send, next, held } = line();
  void wish('light', { from: 'а', to: 'б', send: send('б') }).catch(ignore);
  (await next()).refuse(0);
  await Promise.resolve();
  dispatchEvent(new Event('pagehide'));
  expect(held.map(({ to }) => to)).toEqual(['б']);
});

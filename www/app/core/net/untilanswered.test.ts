/*
 * Checks when a failed request is repeated: `ws:open` events emitted by hand stand for new
 * connections, and the calls of the mocks count the tries.
 */
import { expect, test, vi } from 'vitest';
import { ApiError } from '../api';
import { bus } from '../bus';
import { untilAnswered } from './untilanswered';

test('each connection brings one more try, until the service says something or the screen closes', async () => {
  // Without a status, the error counts as being offline and allows another try. The 403 below is
  // an answer and is thrown at once.
  const lost = new ApiError('Нет соединения с сервером');
  const answers = [lost, lost, 'ответ'];
  const ask = vi.fn(async () => {
    const answer = answers.shift();
    if (answer instanceof Error) throw answer;
    return answer;
  });
  const answer = untilAnswered(ask);
  for (const tries of [1, 2]) {
    await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(tries));
    // The failed request rejects a moment later.
    await new Promise((done) => setTimeout(done));
    bus.emit('ws:open');
  }
  expect(await answer).toBe('ответ');

  const refuse = vi.fn(() => Promise.reject(new ApiError('Список закрыт', 403)));
  await expect(untilAnswered(refuse)).rejects.toThrow('Список закрыт');

  const closed = new AbortController();
  const late = vi.fn(() => Promise.reject(lost));
  // Not awaited, as the promise never settles: aborting removes the listener that would have
  // resolved the wait.
  void untilAnswered(late, closed.signal);
  await new Promise((done) => setTimeout(done));
  closed.abort();
  bus.emit('ws:open');
  expect([refuse, late].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

/*
 * Runs drafts of a conversation through a real chat view in the DOM, localStorage and a stubbed
 * `fetch` that plays the service. A test types into the field or hands over a draft as if from
 * elsewhere, then compares the field, the stored `draft_` keys and the texts that reached the
 * service by PUT. The stub's replies hang on shared variables, which are reset before each test.
 * Chat 7 is the one that gets opened; 8 and 9 exist just as stored or listed drafts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Message } from '#common/types';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { state } from '#core/state';
import { closeAllPages } from '#kit/pages';
import { openChat } from '../open';
import { privateReply } from '../privatereply';
import { openPages } from '../view';
import { catchUpDrafts, syncDrafts, takeDraft } from './draftsync';
import { setReply } from './replybar';

const requests: string[] = [];
/** The drafts that the service has received, and the answers that it holds back while `held` is a list. */
const told: string[] = [];
let held: (() => void)[] | null = null;
/** The messages on the service. */
let there: Message[] = [];
/**
 * Looked up anew at each call, because a chat that is closed and opened again has a new text
 * field. It throws while chat 7 isn't open.
 */
const field = () => openPages.get(7)!.ta!;

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
  requests.length = told.length = 0;
  held = null;
  there = [];
  vi.stubGlobal('fetch', async (address: string, { method, body }: RequestInit) => {
    requests.push(`${method} ${address}`);
    if (method === 'PUT') {
      // Noted before the wait, so a test can see that a text has arrived while its answer is still
      // held back.
      told.push(JSON.parse(String(body)).text);
      if (held) await new Promise<void>((answer) => held?.push(answer));
    }
    // Chat 9 is missing from this list on purpose: a draft stored here for it stands for one that
    // is gone from the service.
    if (address.endsWith('/api/drafts')) return Response.json([7, 8].map((chat_id) => ({ chat_id, text: 'С телефона' })));
    if (address.endsWith('/private')) return Response.json({ id: 7, type: 'private', title: 'Лена', member: true });
    return Response.json(address.includes('/messages') ? there : []);
  });
  state.chats.set(7, { id: 7, type: 'private', title: 'Лена', member: true });
});
afterEach(() => {
  closeAllPages();
  bus.emit('ws:chat_removed', { chat_id: 7 });
  localStorage.clear();
  vi.unstubAllGlobals();
});

test('a draft from another device shows in the open conversation, but never over what is being typed', async () => {
  await openChat(7);
  field().focus();
  takeDraft({ chat_id: 7, text: 'С телефона' });
  expect(field().value).toBe('С телефона');
  // The phone has sent the text, so this device must not send it again.
  takeDraft({ chat_id: 7, text: '' });
  expect([field().value, ls.get('draft_7')]).toEqual(['', null]);
  expect(requests.filter((line) => line.startsWith('PUT'))).toEqual([]);
  type('Отсюда');
  takeDraft({ chat_id: 7, text: 'С другого' });
  expect([field().value, ls.get('draft_7')]).toEqual(['Отсюда', 'Отсюда']);
});

/**
 * Dispatching the event by hand runs the field's `input` listener, which keeps the draft.
 * `isTrusted` is false for it, so no typing notice goes out. The tests above this line may use it,
 * as their bodies run after the whole module has been evaluated.
 */
const type = (text: string) => {
  field().value = text;
  field().dispatchEvent(new Event('input'));
};

test('what was sent at once is no news for the other devices: they may have begun something of their own', async () => {
  await openChat(7);
  vi.useFakeTimers();
  type('Еду');
  type('');
  await vi.advanceTimersByTimeAsync(5000);
  expect(told).toEqual([]);
  type('Ещё еду');
  await vi.advanceTimersByTimeAsync(5000);
  expect(told).toEqual(['Ещё еду']);
  held = [];
  type('Ещё еду, ждите');
  // The stored copies vanish while the open view still has its text: the PUT expected below can't
  // depend on them, and the late answers must not write them back.
  for (const key of ls.keys('draft_')) ls.del(key);
  bus.emit('page:end');
  expect(told).toEqual(['Ещё еду', 'Ещё еду, ждите']);
  dispatchEvent(new Event('pagehide'));
  for (const answer of held) answer();
  await vi.advanceTimersByTimeAsync(5000);
  expect(ls.keys('draft_')).toEqual([]);
  vi.useRealTimers();
});

test('on a slow line a text that was sent does not stay behind as a draft', async () => {
  await openChat(7);
  held = [];
  vi.useFakeTimers();
  type('Еду');
  vi.advanceTimersByTime(1200);
  // The first PUT is still unanswered here, so the empty text has to wait. If both were under way
  // at once, the older text could arrive last and stay as the draft.
  type('');
  vi.advanceTimersByTime(1200);
  vi.useRealTimers();
  expect(told, 'the second one waits for its turn').toEqual(['Еду']);
  held.pop()!();
  await expect.poll(() => told).toEqual(['Еду', '']);
  held.pop()!();
});

test('what another tab writes is for that tab to tell', async () => {
  await openChat(7);
  vi.useFakeTimers();
  type('Отсюда');
  ls.set('draft_7', 'Из другой вкл');
  // Browsers fire `storage` in the other tabs, not in the one that writes, so the test sends the
  // event itself. The pending news of the first text must be dropped with it.
  dispatchEvent(new StorageEvent('storage', { key: 'qx_draft_7' }));
  expect(field().value).toBe('Из другой вкл');
  vi.advanceTimersByTime(5000);
  vi.useRealTimers();
  expect(told).toEqual([]);
});

test('a draft that was sent while nobody heard of it does not come back at the next start', async () => {
  // Chat 7 has this mark but no stored text, which means that its draft was emptied here and the
  // service hasn't been told. So the service's text is refused for 7 and accepted for 8, and an
  // empty text is sent.
  ls.set('draft_new_7', true);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await syncDrafts();
  vi.advanceTimersByTime(1200);
  vi.useRealTimers();
  expect([ls.get('draft_7'), ls.get('draft_8')]).toEqual([null, 'С телефона']);
  await expect.poll(() => told).toEqual(['']);
});

test('after a lost connection a draft that was sent elsewhere goes, and what is news here stays', async () => {
  for (const id of [7, 8, 9]) ls.set(`draft_${id}`, 'Отсюда');
  ls.set('draft_new_8', true);
  await catchUpDrafts();
  // 7 has no mark and takes the service's text, 8 is marked as news and stays, 9 is neither marked
  // nor listed and goes.
  expect([7, 8, 9].map((id) => ls.get(`draft_${id}`))).toEqual(['С телефона', 'Отсюда', null]);
});

test('at a start the drafts of this device stay that the service has not heard of, and none that was sent elsewhere', async () => {
  for (const id of [8, 9]) ls.set(`draft_${id}`, 'Отсюда');
  ls.set('draft_new_8', true);
  await syncDrafts();
  expect([7, 8, 9].map((id) => ls.get(`draft_${id}`))).toEqual(['С телефона', 'Отсюда', null]);
});

test('a private answer begins with the first four lines of the message, and what was begun there follows', async () => {
  ls.set('draft_7', 'Лена, привет');
  await openChat(7);
  await privateReply({ user: { id: 2, name: 'Лена' }, text: '1\n2\n3\n4\n5', from: 'Поход' });
  expect(field().value).toBe('> Поход:\n> 1\n> 2\n> 3\n> 4\n\nЛена, привет');
});

test('a draft keeps what it answers, until that message is gone', async () => {
  const asked: Message = { id: 4, chat_id: 7, type: 'text', text: 'Во сколько и где?', created_at: 1, sender: { id: 2, name: 'Лена' } };
  const begun = () => {
    const bar = openPages.get(7)!.$('.c-bar')!;
    return [bar.hidden ? '' : bar.textContent?.trim().replace(/\s+/g, ' '), field().value];
  };
  there = [asked];
  await openChat(7);
  setReply(openPages.get(7)!, asked, 'Во сколько');
  type('В семь');
  closeAllPages();
  await openChat(7);
  expect(begun()).toEqual(['Ответ: Цитата · Лена Во сколько', 'В семь']);

  // The other device changes the draft and answers a message that isn't loaded here.
  await expect.poll(() => ls.get('draft_new_7'), { timeout: 5000 }).toBeNull();
  there = [{ ...asked, id: 3, text: 'Едешь?' }];
  // While the `draft_new_7` mark stood, this draft would be ignored, hence the wait above. Message
  // 3 is first shown through a stub with its id, and the bar gets its text after a fetch, hence
  // the polling.
  takeDraft({ chat_id: 7, text: 'В семь', reply_to: 3 });
  await expect.poll(begun).toEqual(['Ответ: Лена Едешь?', 'В семь']);
  closeAllPages();
  // With the answered message gone from the service, the check at opening drops the reply but
  // leaves the text.
  there = [];
  await openChat(7);
  await expect.poll(begun).toEqual(['', 'В семь']);
  expect(ls.keys('draft_re_')).toEqual([]);
});

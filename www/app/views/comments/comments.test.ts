import { afterEach, expect, test } from 'vitest';
import type { Comment } from '#common/records/comments';
import type { Chat, Message, Post } from '#common/types';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { openMessageComments, openPostComments } from './sheet';

const me = { id: 1, name: 'Анна' };
const lena = { id: 2, name: 'Лена' };
/**
 * 600 characters, twice what the sheet quotes.
 */
const post: Message = { id: 5, chat_id: 7, type: 'text', text: 'Слово '.repeat(100), created_at: 0 };
const channel: Chat = { id: 7, type: 'channel', title: 'Город', role: 'member' };

const comment = (id: number, user = lena): Comment => ({ id, user, text: `Мысль ${id}`, created_at: 0 });
const shown = () => $$('.sheet .comment .m-text').map(({ textContent }) => textContent);
const field = () => $<HTMLTextAreaElement>('.sheet textarea')!;
/**
 * The event matters: the sheet stores a draft, and forgets the key of an earlier attempt, only on
 * `input`.
 */
const type = (text: string) => {
  field().value = text;
  field().dispatchEvent(new Event('input'));
};
const toasts = () => $$('.toast').map(({ textContent }) => textContent);

/**
 * Returns once the comments are drawn, so that tests start from a loaded list.
 */
async function open(chat: Chat, message: Message, comments: Comment[]): Promise<void> {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = me;
  openMessageComments(message, chat);
  (await service.next(`GET /api/messages/${message.id}/comments`)).answer(comments);
  await until(() => expect($('.sheet .spin')).toBeNull());
}

afterEach(closePanels);

test.each([
  ['member', [false, true]],
  ['admin', [true, true]],
] as const)('a %s may delete', async (role, may) => {
  // The first comment is Лена's, the second the user's own, which a member may delete as well.
  await open({ ...channel, role }, post, [comment(1), comment(2, me)]);
  expect($$('.comment').map((row) => !!$('[data-act="delete"]', row))).toEqual(may);
});

test('a comment goes to the end of the list; one that is refused comes back into the field', async () => {
  await open(channel, post, []);
  expect($('.comment-post')!.textContent).toHaveLength(300);
  expect($('.comment-list')!.textContent).toContain('Будьте первым, кто оставит комментарий');
  const send = async (text: string) => {
    field().value = text;
    $('.sheet .send')!.click();
    return service.next('POST');
  };
  (await send(' Ура ')).answer(comment(3, me));
  await until(() => expect(shown()).toEqual(['Мысль 3']));
  const refused = await send('Ещё');
  // The field empties on sending, before any answer.
  expect(field().value).toBe('');
  refused.answer({ error: 'Не так быстро' }, 429);
  await until(() => expect(toasts()).toContain('Не так быстро'));
  expect(field().value).toBe('Ещё');

  $('.sheet [data-act="delete"]')!.click();
  (await service.next('DELETE /api/message-comments/3')).answer({ error: 'Уже поздно' }, 403);
  await until(() => expect(toasts()).toContain('Уже поздно'));
  // A refused deletion leaves the row in place.
  expect(shown()).toHaveLength(1);
  $('.sheet [data-act="delete"]')!.click();
  (await service.next('DELETE /api/message-comments/3')).answer({});
  await until(() => expect(shown()).toEqual([]));
});

test('comments go out in their order; one whose answer got lost under its key again, the same words on purpose under another', async () => {
  await open(channel, post, []);
  const write = () => {
    field().value = 'Ура';
    $('.sheet .send')!.click();
  };
  write();
  write();
  const lost = await service.next('POST');
  // The second comment waits in the queue of its thread until the first has an answer or fails.
  expect(service.open, 'on a slow line, the second would stand above the first').toEqual([]);
  lost.fail();
  const meant = await service.next('POST');
  // Sending clears the stored key, so the second «Ура» got a new one although its words are the
  // same.
  expect(meant.body!.key).not.toBe(lost.body!.key);
  meant.answer(comment(4, me));
  await until(() => expect(shown()).toHaveLength(1));
  expect(field().value).toBe('Ура');
  // Sets the same words without an `input` event, so the key that came back with the lost comment
  // is still stored and is used again.
  write();
  const again = await service.next('POST');
  expect(again.body).toEqual(lost.body);
  again.answer(comment(3, me));
  await until(() => expect(shown()).toHaveLength(2));
});

test('a post without words shows what it is', async () => {
  await open(channel, { ...post, text: '', type: 'image', media: {} }, []);
  expect($('.comment-post')!.textContent).toBe('🖼 Фото');
});

test('what is written while the others’ comments load, or one after another, is lost nowhere', async () => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = me;
  const counts: number[] = [];
  openPostComments({ id: 9, author: lena } as Post, (count) => counts.push(count));
  const write = (text: string) => {
    field().value = text;
    $('.sheet .send')!.click();
  };
  // Held back until both comments are written. The first is answered before the list is, yet has
  // to end up below it.
  const loading = await service.next('GET /api/posts/9/comments');
  write('Я первая');
  write('И вторая');
  (await service.next('POST')).answer(comment(3, me));
  const second = await service.next('POST');
  loading.answer([comment(1), comment(2)]);
  await until(() => expect(shown()).toEqual(['Мысль 1', 'Мысль 2', 'Мысль 3']));
  expect(counts.at(-1)).toBe(3);
  type('И третья');
  // The refused words go above what was typed meanwhile, on a line of their own.
  second.answer({ error: 'Не так быстро' }, 429);
  await until(() => expect(field().value).toBe('И вторая\nИ третья'));
});

test('what others write and delete while one reads shows at once', async () => {
  await open(channel, post, [comment(1), comment(2)]);
  const first = $('.comment')!;
  // Post 6 isn't the open one, so only the next event may cause a request.
  bus.emit('ws:comments', { chat_id: 7, id: 6, count: 1 });
  bus.emit('ws:comments', { chat_id: 7, id: 5, count: 2 });
  (await service.next('GET /api/messages/5/comments')).answer([comment(1), comment(4)]);
  await until(() => expect(shown()).toEqual(['Мысль 1', 'Мысль 4']));
  // The very same element: a row whose comment stays isn't built again.
  expect($('.comment')).toBe(first);
  expect(service.open, 'other posts are no matter').toEqual([]);
});

test('a comment that fails after its sheet closed comes back into the field that is open by then', async () => {
  await open(channel, post, []);
  type('Первая');
  $('.sheet .send')!.click();
  const first = await service.next('POST');
  closePanels();
  await until(() => expect($('.sheet')).toBeNull());
  await open(channel, post, []);
  // The comment on its way is stored apart from the field's text, and the reopened sheet doesn't
  // send it a second time.
  expect([field().value, service.open]).toEqual(['', []]);
  type('Вторая');
  first.answer({ error: 'Не так быстро' }, 429);
  await until(() => expect(field().value).toBe('Первая\nВторая'));
  // Empties the stored draft, which would otherwise outlast the test.
  type('');
});

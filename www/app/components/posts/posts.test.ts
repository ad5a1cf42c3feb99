/*
 * Tests the list of posts through the page: the cases draw posts, tap buttons found by their label
 * and compare what the DOM then says. `service.next` hands over a request, and the case decides
 * when and how to answer it, so frames on the bus can be placed before or after an answer. The
 * lists of a case live until `life` is aborted. Folding and scrolling are measured, so these cases
 * need a real layout.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ChannelPost, Chat, Post, PostMedia } from '#common/types';
import { keepMe } from '#core/account/me';
import { bus } from '#core/bus';
import { saveSettings } from '#core/settings';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$, h, html } from '#kit/html';
import { closePanels } from '#kit/overlays';
import type { Page } from '#kit/remotelist';
import { emptyState } from '#kit/states';
import { postList } from './list';

/**
 * Not the user, who has the id 1, so posts are somebody else's unless a case says otherwise.
 */
const lena = { id: 2, name: 'Лена' };
const picture = (n: number): PostMedia => ({ type: 'image', url: `/uploads/${n}.png`, w: 4, h: 3 });

const post = (fields: Partial<Post> = {}): Post => ({
  id: 5,
  author: lena,
  created_at: Date.now(),
  text: 'Первый снег',
  media: [],
  liked: false,
  likes: 0,
  comments: 0,
  ...fields,
});

let life: AbortController;

/**
 * Resolves once a first row stands, so it needs at least one post. The records are handed over as
 * they are, and the list writes changes into them.
 */
async function show(...posts: (Post | ChannelPost)[]): Promise<HTMLElement> {
  const box = h(html`<div></div>`);
  document.body.append(box);
  postList(box, { load: async () => ({ items: posts }), empty: emptyState('image', 'Пусто'), signal: life.signal });
  await until(() => expect($('[data-key]', box)).not.toBeNull());
  return box;
}

/**
 * Looks for a part of the label, so "Нравится" also finds "Нравится: 3". It returns the first
 * match in the document, or `undefined`, which cases use to show that a button is absent.
 */
const button = (name: string, root: ParentNode = document): HTMLElement | undefined =>
  $$('button', root).find((one) => (one.ariaLabel || one.textContent).includes(name));
const toasts = () => $$('.toast').map(({ textContent }) => textContent);

beforeEach(() => {
  life = new AbortController();
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Анна' };
});
afterEach(() => {
  // Ends the bus handlers and observers of the lists. Otherwise lists of earlier cases would go on
  // reacting to events, as the ids repeat.
  life.abort();
  closePanels();
  state.chats.clear();
});

test('a like shows at once, then what the service counts, and is taken back when it is refused', async () => {
  const box = await show(post({ likes: 3 }));
  const heart = button('Нравится', box)!;
  // `heart` is looked up once and read all along, so the case also requires that a refresh keeps
  // the button in the page instead of replacing it.
  const said = () => [heart.ariaPressed, heart.textContent.trim()];
  heart.focus();
  heart.click();
  const liking = await service.next('POST /api/posts/5/like');
  expect(said()).toEqual(['true', '4']);
  // Meanwhile, the user removes an earlier like on another device.
  bus.emit('ws:post:likes', { id: 5, liked: false, likes: 3 });
  // The frame has changed the record to 3 likes without the user's, but the tap still awaits its
  // answer: 3 + 1 − 0 = 4.
  expect(said()).toEqual(['true', '4']);
  liking.answer({ liked: true, likes: 4 });
  // The newest frame counts, even if an answer comes later.
  bus.emit('ws:post:likes', { id: 5, liked: true, likes: 7 });
  await until(() => expect(said()).toEqual(['true', '7']));
  heart.click();
  (await service.next('POST /api/posts/5/like')).answer({ error: 'Не так быстро' }, 429);
  await until(() => expect(toasts()).toContain('Не так быстро'));
  // The refusal drops the wish, and the untouched record shows again: 7 + 1 − 1 = 7.
  expect(said()).toEqual(['true', '7']);
  expect(document.activeElement, 'the keyboard keeps its place').toBe(heart);
});

test('what was done while the posts were on their way isn’t taken back by them', async () => {
  const answers: (() => void)[] = [];
  // Makes new records at each call, so the second page brings the old 3 likes again and can't
  // profit from changes made to the first.
  const old = () => [5, 6, 7, 8].map((id) => post({ id, likes: 3 }));
  const box = h(html`<div></div>`);
  document.body.append(box);
  const load = () => new Promise<Page<Post, number>>((done) => answers.push(() => done({ items: old() })));
  const list = postList(box, { load, empty: emptyState('image', 'Пусто'), signal: life.signal });
  answers[0]();
  await until(() => expect($$('.post[data-key]', box)).toHaveLength(4));
  const rows = () => $$('.post[data-key]', box);
  /** The numbers of likes and comments of each post. */
  const counts = () =>
    rows().map((row) => $$('[data-act="like"], [data-act="comments"]', row).map(({ textContent }) => textContent.trim()));

  button('Нравится', rows()[0])!.click();
  const first = await service.next('POST /api/posts/5/like');
  // From here on a page is on its way, and what happens before `answers[1]()` has to survive its
  // old records.
  const loaded = list.reload();
  button('Нравится', rows()[1])!.click();
  (await service.next('POST /api/posts/6/like')).answer({ liked: true, likes: 9 });
  bus.emit('ws:post:comments', { id: 6, count: 2 });
  bus.emit('post:gone', 7);
  bus.emit('ws:post:deleted', { id: 8 });
  // Waits until the answer for post 6 has reached the list. If the page came first, the case
  // wouldn't test a late page.
  await until(() => expect(counts()[1]).toEqual(['9', '2']));
  answers[1]();
  await loaded;
  // Post 5 is still wished for: 3 + 1 = 4. Post 6 has its 9 likes and 2 comments from the list's
  // journal, and posts 7 and 8 are filtered out as gone.
  expect(counts()).toEqual([
    ['4', ''],
    ['9', '2'],
  ]);
  first.answer({ liked: true, likes: 5 });
  await until(() => expect(counts()[0]).toEqual(['5', '']));
});

test('own posts have the name of today', async () => {
  const box = await show(post({ author: { id: 1, name: 'Анна' } }), post({ id: 6 }));
  // The record of the post keeps the old name; the card takes the new one from `state.me` when it
  // is drawn again.
  keepMe({ id: 1, name: 'Анна Новая' });
  await until(() => expect($$('.post-head .name', box).map(({ textContent }) => textContent)).toEqual(['Анна Новая', 'Лена']));
});

test('of many pictures four stand there, the last one with the number of the others', async () => {
  const box = await show(post({ media: [1, 2, 3, 4, 5, 6].map(picture) }));
  expect($$('.media-box', box).map(({ textContent }) => textContent.trim())).toEqual(['', '', '', '+2']);
});

test('to save data, pictures and videos stay where they are until somebody opens them', async () => {
  // Has to come before the posts are drawn, since the tiles ask for the setting while drawing.
  saveSettings({ dataSaver: 'always' });
  const media: PostMedia[] = [picture(1), { type: 'video', url: '/uploads/2.mp4' }];
  const box = await show(post({ media }));
  expect([$$('.post-media :is(img, video)', box).length, !!button('Открыть фото', box), !!button('Открыть видео', box)]).toEqual([
    0,
    true,
    true,
  ]);
  // The hooks don't reset settings, so later cases would otherwise run with the saver on.
  saveSettings({ dataSaver: 'off' });
});

test('a long text is folded until somebody wants all of it, also after the post was drawn anew', async () => {
  // `folds` outlives a case, and unfolding marks the key of the post for good. That is why this
  // one uses the id 6: the next case needs post 5 to be foldable.
  const box = await show(post({ id: 6, text: 'Строка за строкой. '.repeat(80) }), post({ id: 7 }));
  await until(() => expect($$('.folded', box)).toHaveLength(1));
  const height = () => $('.post-text', box)!.offsetHeight;
  const folded = height();
  button('Показать полностью', box)!.click();
  await until(() => expect(height()).toBeGreaterThan(folded * 2));
  expect(button('Показать полностью', box)).toBeUndefined();
});

test('a text that was folded in a narrow window is whole in a wide one, if it is short there', async () => {
  const box = await show(post({ text: 'Кто знает, где в городе чинят термос? '.repeat(6) }));
  const folded = () => !!button('Показать полностью', box);
  // At this width the text wraps to more than the 200 pixels that the list allows. At 390 it fits
  // into its folded height, so the list removes the entry from `folds`.
  box.style.width = '100px';
  await until(() => expect(folded()).toBe(true));
  box.style.width = '390px';
  await until(() => expect(folded()).toBe(false));
});

const [one, two] = [picture(1), picture(2)];
/**
 * The message names its type itself, so the expected media is the picture without `type`.
 */
const { type: _, ...bare } = one;
test.each<[what: string, Partial<Post>, sent: object]>([
  ['words', {}, { type: 'text', text: '📝 Лена:\nПервый снег' }],
  ['a picture', { media: [one] }, { type: 'image', text: 'Лена: Первый снег', media: bare }],
  ['several', { media: [one, { type: 'file', url: '/uploads/a.pdf' }, two] }, { type: 'album', media: { items: [one, two] } }],
  ['a file alone', { media: [{ type: 'file', url: '/uploads/a.pdf' }] }, { type: 'text' }],
])('%s of a post go to a chat as a message', async (_, fields, sent) => {
  const chat: Chat = { id: 7, type: 'private', title: 'Глеб', member: true };
  state.chats.set(7, chat);
  button('Поделиться', await show(post(fields)))!.click();
  await until(() => expect(button('Глеб')).toBeDefined());
  button('Глеб')!.click();
  const { body, answer } = await service.next('POST /api/chats/7/messages');
  expect(body).toMatchObject(sent);
  // The next message waits for this one.
  answer({ id: 1, chat_id: 7, type: 'text', created_at: 0 });
});

test('one’s own post is deleted after a question, and leaves every list', async () => {
  const own = post({ author: { id: 1, name: 'Анна' } });
  // The same post is in two lists, but the tap happens in the first. The second can learn of the
  // deletion only over the bus.
  const [box, other] = [await show(own, post({ id: 8 })), await show(own, post({ id: 9 }))];
  button('Ещё', box)!.click();
  await until(() => expect(button('Удалить пост')).toBeDefined());
  expect(button('Пожаловаться')).toBeUndefined();
  button('Удалить пост')!.click();
  await until(() => expect($('.modal .danger')).not.toBeNull());
  $('.modal .danger')!.click();
  (await service.next('DELETE /api/posts/5')).answer({});
  const keys = (list: HTMLElement) => $$('[data-key]', list).map(({ dataset }) => dataset.key);
  await until(() => expect([keys(box), keys(other)]).toEqual([['post 8'], ['post 9']]));
});

test('what its author has deleted goes once it is out of sight, and nothing moves under the reader', async () => {
  // Shares the number 6 with a person's post. Their keys, "channel 6" and "post 6", must keep them
  // apart.
  const ofChannel: ChannelPost = { kind: 'channel', id: 6, chat: { id: 2, title: 'Маяк' }, created_at: 1, text: 'Шторм', comments: 0 };
  const box = await show(...[9, 8, 7, 6].map((id) => post({ id, text: 'Снег\n'.repeat(4) })), ofChannel);
  // Makes the box lower than its posts together, so that some are out of sight.
  box.style.cssText = 'height:120px;overflow-y:auto';
  const keys = () => $$('[data-key]', box).map(({ dataset }) => dataset.key);
  const topOf = (id: number) => $(`[data-key="post ${id}"]`, box)!.getBoundingClientRect().top;
  const scrollTo = async (id: number) => {
    $(`[data-key="post ${id}"]`, box)!.scrollIntoView();
    // The event comes with a later frame, so a listener added after the call still hears it.
    // Without any movement there is none, so each call has to scroll really.
    await new Promise((done) => box.addEventListener('scroll', done, { once: true }));
  };
  await scrollTo(8);
  const top = topOf(8);
  for (const id of [9, 8, 6]) bus.emit('ws:post:deleted', { id });
  bus.emit('msg:delete', { chat_id: 2, id: 6 });
  // Post 9 lies above the visible part and both with the number 6 below it, so they go at once.
  // Post 8 is in view and stays until the scroll to post 7.
  await until(() => expect(keys()).toEqual(['post 8', 'post 7']));
  expect(topOf(8)).toBeCloseTo(top, 0);
  await scrollTo(7);
  await until(() => expect(keys()).toEqual(['post 7']));
});

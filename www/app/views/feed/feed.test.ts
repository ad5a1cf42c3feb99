/*
 * Runs the feed tab and the composer in a real document against a simulated service: a test waits
 * for a request with `service.next`, answers it, and repeats its expectations with `until` until
 * the page has caught up. The hook before each test builds a new tab, but the modules load only
 * once. Their state therefore passes from test to test: the composer's unfinished post, what `ls`
 * holds, and the bus listeners of earlier tabs. Tests that write a draft empty it at the end for
 * this reason.
 */
import { beforeEach, expect, test } from 'vitest';
import type { FeedPage, Post } from '#common/types';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$, h, html } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { shown } from '#kit/testing';

/**
 * The author has id 2 while the signed-in user has id 1, so these posts are somebody else's.
 */
const post = (id: number): Post => {
  const author = { id: 2, name: 'Лена' };
  return { id, author, created_at: 0, text: `Запись ${id}`, media: [], liked: false, likes: 0, comments: 0 };
};
/**
 * `end: true` makes `feedList` pass `next: null`, so no test has to answer a request for a second
 * page. `page(9, 8, 7)` has the cursor 7; `page()` has none.
 */
const page = (...ids: number[]): FeedPage => ({ items: ids.map(post), cursor: ids.at(-1), end: true });

let tab: HTMLElement;
/** The rows of the list from the top, as text. */
const rows = () => $$('.posts > *', tab).map((row) => row.dataset.key ?? ($('.meet-row', row) ? 'meet' : $('h2', row)?.textContent));
const choose = (name: string) => $(`[data-value="${name}"]`, tab)!.click();

// Requests that an earlier test left open are dropped first, or `service.next` could pick up one
// of them. The suggestions are answered right away, so the tests only deal with requests for
// posts. The tab must be in the document before `drawTab` runs, and the import waits until
// `state.me` is set.
beforeEach(async () => {
  state.me = { id: 1, name: 'Анна' };
  service.open.length = 0;
  service.always = ({ path }) =>
    path === '/api/feed/suggestions' ? { channels: [{ id: 3, title: 'Город', members: 21 }], people: [], trending: [] } : undefined;
  tab = h(html`<div class="tab active" id="tab-feed"></div>`);
  document.body.innerHTML = '';
  document.body.append(tab);
  (await import('./tab')).drawTab(tab);
});

// `rows` reports `meet` for any row with a carousel, so the channels-only suggestions under an
// empty feed count as `meet`, too.
test('suggestions stand under the second post, or under an empty feed', async () => {
  (await service.next('GET /api/feed?tab=foryou')).answer(page(9, 8, 7));
  await until(() => expect(rows()).toEqual(['post 9', 'post 8', 'meet', 'post 7']));
  choose('following');
  (await service.next('GET /api/feed?tab=following')).answer(page(9));
  // With one post, `slice(0, 2)` takes it and the rest is empty, so the suggestions come last.
  await until(() => expect(rows()).toEqual(['post 9', 'meet']));
  choose('channels');
  (await service.next('GET /api/feed?tab=channels')).answer(page());
  await until(() => expect(rows()).toEqual(['Нет публикаций каналов', 'meet']));
});

test('whoever goes on to another feed never sees what the first one still answers', async () => {
  const late = await service.next('GET /api/feed?tab=foryou');
  choose('channels');
  const wanted = await service.next('GET /api/feed?tab=channels');
  // The abandoned feed answers first: if its list were still listening, post 9 would get on screen
  // before post 4.
  late.answer(page(9));
  wanted.answer(page(4));
  await until(() => expect(rows()).toEqual(['post 4']));
  choose('foryou');
  (await service.next('GET /api/feed?tab=foryou')).answer({ error: 'Сервер устал' }, 500);
  await until(() => expect(tab.textContent).toContain('Сервер устал'));
});

test('new posts are offered to whoever reads further down, and are there for whoever comes back to the top', async () => {
  // Without a fixed height and its own overflow the tab wouldn't scroll, and `scrollTop` would
  // stay 0 whatever is assigned. The 30 posts, 90 down to 61, make the content taller than the
  // box.
  tab.style.cssText = 'height:500px;overflow-y:auto';
  (await service.next('GET /api/feed')).answer(page(...Array.from({ length: 30 }, (_, at) => 90 - at)));
  await until(() => expect(rows()[0]).toBe('post 90'));
  const offer = $('[data-act="newest"]', tab)!;
  // The button itself is never hidden; its parent is.
  const offered = () => !offer.parentElement!.hidden;
  tab.scrollTop = 400;
  bus.emit('ws:post', { author_id: 1 });
  expect(offered(), 'one’s own post is no news').toBe(false);
  bus.emit('ws:post', { author_id: 2 });
  expect(offered()).toBe(true);
  offer.click();
  (await service.next('GET /api/feed')).answer(page(...Array.from({ length: 32 }, (_, at) => 92 - at)));
  // All three values are compared in one attempt, so they must hold at the same moment: the new
  // posts are there, the offer is gone and the list is at the top.
  await until(() => expect([rows()[0], offered(), tab.scrollTop]).toEqual(['post 92', false, 0]));

  // At the top, one's own post must not trigger a request either. This is checked before
  // `service.always` starts to answer everything, because after that nothing would stay open.
  bus.emit('ws:post', { author_id: 1 });
  expect(service.open).toEqual([]);
  // The tabs of the previous tests still exist and send requests, too.
  service.always = () => page(93);
  bus.emit('tab:show', 'feed');
  await until(() => expect(rows()[0]).toBe('post 93'));
});

test('whoever reads further down keeps their place when a lost connection is back', async () => {
  tab.style.cssText = 'height:500px;overflow-y:auto';
  (await service.next('GET /api/feed')).answer(page(...Array.from({ length: 30 }, (_, at) => 90 - at)));
  await until(() => expect(rows()[0]).toBe('post 90'));
  const offer = $('[data-act="newest"]', tab)!;
  // `click()` works whether or not the button's parent is hidden. Here it is just a way to start a
  // reload that then fails, which sets `behind` in `feedList`; only then does `resync` lead to an
  // offer.
  offer.click();
  (await service.next('GET /api/feed')).fail();
  await until(() => expect($('.toast')?.textContent).toBe('Нет соединения с сервером'));
  tab.scrollTop = 2000;
  service.always = () => page(93);
  bus.emit('resync');
  await until(() => expect(offer.parentElement!.hidden).toBe(false));
  // The offer alone must appear: a reload at this point would throw the reader back to the top.
  expect(tab.scrollTop).toBe(2000);
  offer.click();
  await until(() => expect([rows()[0], tab.scrollTop]).toEqual(['post 93', 0]));
});

test('new posts are offered only in feeds that have them', async () => {
  tab.style.cssText = 'height:500px;overflow-y:auto';
  const offered = () => !$('[data-act="newest"]', tab)!.parentElement!.hidden;
  const long = Array.from({ length: 30 }, (_, at) => 90 - at);
  // Each row holds the feed, then whether a stranger's post is offered, then whether a friend's
  // is. The stranger has to come first, since an offer stays visible once it is shown and would
  // spoil the second check.
  for (const [feed, stranger, friend] of [
    ['channels', false, false],
    ['following', false, true],
  ] as const) {
    choose(feed);
    (await service.next(`GET /api/feed?tab=${feed}`)).answer(page(...long));
    await until(() => expect(rows()[0]).toBe('post 90'));
    tab.scrollTop = 400;
    bus.emit('ws:post', { author_id: 2 });
    expect(offered(), `${feed}, a stranger`).toBe(stranger);
    bus.emit('ws:post', { author_id: 2, friend: true });
    expect(offered(), `${feed}, a friend`).toBe(friend);
  }
});

test('a post whose answer got lost is tried again under the same key, also from a sheet that was opened anew', async () => {
  const { openComposer } = await import('./composer');
  // Sends one post through a newly opened sheet and returns the body of the request. Without
  // `text`, the field keeps what the composer has restored.
  const publish = async (status: number, text?: string) => {
    openComposer();
    const dialog = await until(() => $('.sheet[aria-label="Новый пост"]')!);
    const field = $<HTMLTextAreaElement>('textarea', dialog)!;
    if (text) field.value = text;
    // Assigning `value` fires no event, so it is sent by hand. If the text is unchanged, the
    // composer's listener returns early and the key survives, which the second call relies on.
    field.dispatchEvent(new Event('input', { bubbles: true }));
    $('[data-act="publish"]', dialog)!.click();
    const request = await service.next('POST /api/posts');
    request.answer(status === 200 ? post(1) : { error: 'Шлюз молчит' }, status);
    await until(() => expect($<HTMLButtonElement>('[data-act="publish"]', dialog)!.disabled).toBe(false));
    // After a failure the sheet stays open, so it is closed here; the next call must find only its
    // own.
    closePanels();
    await until(() => expect($('.sheet[aria-label="Новый пост"]')).toBeNull());
    return request.body;
  };
  const first = await publish(504, 'Первый снег');
  expect(await publish(200)).toEqual(first);
  // The same words after a success are a new post: the bodies differ in `key` alone.
  expect(await publish(200, 'Первый снег')).not.toEqual(first);
});

test('a post that is refused while the next is written stays one of its own; one that another tab has published is gone here', async () => {
  const { openComposer } = await import('./composer');
  const sheet = () => $('.sheet[aria-label="Новый пост"]')!;
  // Waits until the old sheet has left the document, because `sheet()` takes the first match.
  const open = async () => {
    closePanels();
    await until(() => expect(sheet()).toBeNull());
    openComposer();
    return $<HTMLTextAreaElement>('textarea', sheet())!;
  };
  const type = (field: HTMLTextAreaElement, text: string) => {
    field.value = text;
    field.dispatchEvent(new Event('input', { bubbles: true }));
  };
  type(await open(), 'Первый снег');
  $('[data-act="publish"]', sheet())!.click();
  const first = await service.next('POST /api/posts');
  const field = await open();
  // `sendOff` has handed the first post over and begun an empty one, although the answer is still
  // due.
  expect(field.value).toBe('');
  type(field, 'Варежки');
  expect(ls.text('draft_post'), 'the page may end before the answer').toBe('Варежки');
  first.answer({ error: 'Не так быстро' }, 429);
  const question = await shown(() => $('.modal'));
  // The `s` flag lets the dot match the line breaks between the service's message and the post's
  // text.
  expect(question.textContent).toMatch(/Пост не опубликован.*Не так быстро\s+Первый снег/s);
  expect(field.value).toBe('Варежки');
  // A dialog that opens without a tap ignores the first click.
  const again = () => {
    $('.modal:not([inert]) .primary')?.click();
    return service.open.find(({ path }) => path === '/api/posts')?.body;
  };
  // Each poll clicks once more and then looks for the request, with enough time in between for the
  // dialog to accept a tap. An equal body means that the key is the same, too.
  await expect.poll(again, { interval: 600 }).toEqual(first.body);
  (await service.next('POST /api/posts')).answer(post(2));
  await until(() => expect(ls.keys('draft_post_away_')).toEqual([]));
  expect((await open()).value).toBe('Варежки');

  // Browsers send `storage` events only to other documents, so a change by another tab is imitated
  // by writing the value and dispatching the event. The composer compares just the end of the key.
  const elsewhere = (text: string) => {
    ls.set('draft_post', text);
    dispatchEvent(new StorageEvent('storage', { key: 'qx_draft_post' }));
  };
  elsewhere('');
  expect((await open()).value).toBe('');
  type(await open(), 'Третий');
  $('[data-act="publish"]', sheet())!.click();
  // Once the request is out, `sendOff` has already replaced the unfinished post. The change from
  // the other tab thus lands in the new one and not in the one being published.
  const third = await service.next('POST /api/posts');
  elsewhere('Четвёртый');
  third.answer(post(3));
  await until(() => expect(sheet()).toBeNull());
  expect([ls.text('draft_post'), (await open()).value]).toEqual(['Четвёртый', 'Четвёртый']);
  elsewhere('');
});

test('a post that a reload has broken off goes out with the next page, apart from what was begun since', async () => {
  const away = { text: 'Лёд встал', key: 'one', files: 'post one' };
  // The same entry that `setOff` writes before a request goes out.
  ls.set('draft_post_away_one', away);
  ls.set('draft_post', 'Варежки');
  const { resumePosts } = await import('./away');
  // Two runs at once act like two tabs that start together. `inOneTab` lets them in one after the
  // other, and the second finds the entry gone, so a single request is sent.
  const [first, second] = [resumePosts(), resumePosts()];
  const request = await service.next('POST /api/posts');
  expect(request.body).toEqual({ text: 'Лёд встал', media: [], key: 'one' });
  request.answer(post(1));
  await Promise.all([first, second]);
  expect([ls.keys('draft_post_away_'), ls.text('draft_post')]).toEqual([[], 'Варежки']);
  expect(service.open.filter(({ path }) => path === '/api/posts')).toEqual([]);
  ls.del('draft_post');
});

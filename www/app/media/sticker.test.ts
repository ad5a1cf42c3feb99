/*
 * Tests how a sticker's kind and its fallback emoji are chosen, then how animated stickers load,
 * play and stop in a real page. `named` registers an answer under a new address, the mocked
 * `fetch` serves it, and `show` puts the sticker into a tall page. From there the tests scroll or
 * hide it and watch its classes: `ok` while it plays, `fail` when it can't.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Sticker, StickerMedia } from '#common/types';
import { $, h, html } from '#kit/html';
import { kindOf, stickerEl, stickerHtml } from './sticker';
import './stickerplayer';

// A given kind goes before the address. Of the address, only the ending of the path counts, in any
// case and without the query.
test.each<[Partial<Sticker>, string]>([
  [{ url: '/a.TGS' }, 'tgs'],
  [{ url: '/a.Webm?v=2' }, 'webm'],
  [{ url: '/a.tgs', kind: 'PNG' }, 'png'],
  [{ url: '/a.tgs/b' }, 'webp'],
  [{}, 'webp'],
])('%j is a %s', (sticker, kind) => expect(kindOf(sticker)).toBe(kind));

test.each<[StickerMedia, string | undefined]>([
  [{ builtin: 'noto', emoji: '🔥' }, '🔥'],
  [{ builtin: 'emoji', emoji: '🔥' }, '🔥'],
  [{ builtin: 'ghost', id: 18 }, '🔥'],
  [{ builtin: 'ghost', id: 20 }, '😊'],
  [{ emoji: '🔥' }, undefined],
])('the message %j shows %s', (media, shown) => {
  const body = stickerHtml(media);
  expect(body ? h(body).textContent : undefined).toBe(shown);
});

/** A dot that moves from left to right. */
const dot = JSON.stringify({
  v: '5.7.0',
  fr: 30,
  ip: 0,
  op: 30,
  w: 100,
  h: 100,
  assets: [{ id: 'spy', w: 1, h: 1, u: `${location.origin}/`, p: 'spy.png' }],
  layers: [
    {
      ty: 4,
      ind: 1,
      ip: 0,
      op: 30,
      st: 0,
      ks: {
        p: {
          a: 1,
          k: [
            { t: 0, s: [0, 50], i: { x: 1, y: 1 }, o: { x: 0, y: 0 } },
            { t: 30, s: [100, 50] },
          ],
        },
      },
      shapes: [
        { ty: 'el', p: { a: 0, k: [0, 0] }, s: { a: 0, k: [20, 20] } },
        { ty: 'fl', c: { a: 0, k: [1, 0, 0, 1] }, o: { a: 0, k: 100 } },
      ],
    },
    { ty: 2, ind: 2, ip: 0, op: 30, st: 0, refId: 'spy', ks: {} },
  ],
});
/**
 * A function, because the body of a response can be read only once.
 */
const packed = () => new Response(new Blob([dot]).stream().pipeThrough(new CompressionStream('gzip')));

/** Other tests may slow the machine down. */
const until = (check: () => void) => vi.waitFor(check, { timeout: 20_000 });

let files: Record<string, () => Response>;
let count = 0;
/** `animationText` keeps texts by address, so each test needs new addresses, even when it is repeated. */
const named = (file: () => Response): Partial<Sticker> => {
  const name = `${++count}.tgs`;
  files = { ...files, [name]: file };
  return { url: `https://example.org/${name}` };
};
/**
 * Looks the answer up by path at each call, so a repeated request gets a fresh response.
 */
const fetched = vi.spyOn(window, 'fetch').mockImplementation(async (address) => files[new URL(String(address)).pathname.slice(1)]());

const show = (sticker: Partial<Sticker>, style = '') => {
  const page = h(html`<div style="height:3000px"><div style="${style}">${stickerEl(sticker)}</div></div>`);
  document.body.append(page);
  return $('.stk', page)!;
};
/**
 * The markup of the present frame; it differs from frame to frame while the dot moves. Undefined
 * without an `svg`.
 */
const picture = (box: HTMLElement) => $('svg', box)?.innerHTML;

afterEach(() => {
  scrollTo(0, 0);
  document.body.replaceChildren();
  // Forgets the calls but keeps the mocked answers.
  fetched.mockClear();
});

test('a sticker moves while it is seen, and costs nothing once it is out of sight', async () => {
  const far = show(named(packed), 'margin-top:2000px');
  // Takes the first page out of the flow, or its 3000 px would push the second sticker out of
  // sight.
  far.parentElement!.parentElement!.style.cssText = 'position:absolute;top:0';
  const box = show(named(packed));
  await until(() => expect(box.className).toContain('ok'));
  expect($('.stk-ph', far)).toBeTruthy();
  // Only the visible sticker has been fetched; the far one still has its placeholder.
  expect(fetched).toHaveBeenCalledTimes(1);
  const before = picture(box);
  await until(() => expect(picture(box)).not.toBe(before));
  // A picture from another server would tell its owner who sees the sticker.
  expect(performance.getEntriesByName(`${location.origin}/spy.png`)).toEqual([]);

  scrollTo(0, 1900);
  await until(() => expect(far.className).toContain('ok'));
  await until(() => expect($('svg', box)).toBeNull());
  expect(box.className).not.toContain('ok');
  scrollTo(0, 0);
  await until(() => expect(box.className).toContain('ok'));
  // One request for each sticker: the first plays again without another.
  expect(fetched).toHaveBeenCalledTimes(2);
});

/**
 * The layers are also the asset `a`, so a layer that refers to `a` contains itself without end.
 */
const scene = (layers: object[]) => ({ ...JSON.parse(dot), layers, assets: [{ id: 'a', layers }] });
/**
 * Each level repeats the one within it 1000 times, so a depth of 4 asks for 1000 ** 4, or a
 * trillion, ellipses.
 */
const repeated = (depth: number): object =>
  depth ? { ty: 'gr', it: [repeated(depth - 1), { ty: 'rp', c: { a: 0, k: 1000 } }] } : { ty: 'el' };

test.each([
  ['a scene that shows itself', scene([{ ty: 0, refId: 'a', ip: 0, op: 30, ks: {} }])],
  ['copies of copies of copies', scene([{ ty: 4, ip: 0, op: 30, ks: {}, shapes: [repeated(4)] }])],
])('%s never begins to play, and the page goes on', async (_, data) => {
  const box = show(named(() => new Response(JSON.stringify(data))));
  await until(() => expect(box.className).toContain('fail'));
});

test('what could not be had is tried again when it is next seen; one that is not packed plays too', async () => {
  let answer = () => new Response('', { status: 500 });
  // `answer` is wrapped so that the second request finds its new value; passed directly, the error
  // would stay.
  const box = show({ ...named(() => answer()), preview: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=' });
  await until(() => expect(box.className).toContain('fail'));
  expect($('.stk-p', box)).toBeTruthy();
  answer = () => new Response(dot);
  box.style.display = 'none';
  // Lets the browser render the sticker as hidden. If both styles changed at once, it would never
  // have been out of sight and nothing would try again.
  await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  box.style.display = '';
  await until(() => expect(box.className).toContain('ok'));
  expect(box.className).not.toContain('fail');
});

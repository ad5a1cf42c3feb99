/*
 * Checks that a long list keeps only the rows near the visible part in the page, and that
 * scrolling, changes and failing rows neither move nor lose what one reads. The scrolling tests
 * put a box 600 pixels high into the page, move it in steps, give the list time to react, and look
 * at the row in the middle. Tests with a few rows compare the elements directly.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { $$, h, html } from './html';
import { LongList } from './longlist';

afterEach(() => document.body.replaceChildren());

/** A list with rows of three heights. The `odd` ones can't be drawn. */
function tall(count: number, odd = (_n: number): boolean => false): { list: LongList<number>; box: HTMLElement } {
  // The heading stands above the list in the same scrolled box, so the list doesn't begin at the
  // box's top.
  const box = h(html`<div style="height:600px;overflow-y:auto"><h1>Участники</h1><div></div></div>`);
  document.body.append(box);
  const list = new LongList<number>(box.lastElementChild as HTMLElement, {
    key: (n) => n,
    row: (n) => {
      if (odd(n)) throw new Error('odd');
      // Heights of 40, 65 and 90 pixels, by `n % 3`, so no single guess fits all rows.
      return html`<p style="margin:0;height:${40 + (n % 3) * 25}px">${n}</p>`;
    },
  });
  list.show(Array.from({ length: count }, (_, i) => i));
  return { list, box };
}

/**
 * The row in the middle of the box, 300 of its 600 pixels down. Undefined or null if no row is
 * drawn there.
 */
const seen = (box: HTMLElement) => {
  const { left, top } = box.getBoundingClientRect();
  return document.elementFromPoint(left + 20, top + 300)?.closest('p');
};

test('of 10,000 rows only those near the eye exist, and all can be reached', async () => {
  const { box } = tall(10_000);
  expect($$('p', box).length).toBeLessThan(100);
  box.scrollTop = box.scrollHeight;
  await vi.waitFor(() => {
    // Set again at each try, since the height can change as rows near the end are drawn.
    box.scrollTop = box.scrollHeight;
    expect(seen(box)?.parentElement?.lastElementChild?.textContent).toBe('9999');
  });
  expect($$('p', box).length).toBeLessThan(300);
  box.scrollTop = 0;
  await vi.waitFor(() => {
    box.scrollTop = 0;
    expect(seen(box)?.parentElement?.firstElementChild?.textContent).toBe('0');
  });
});

test('a row that comes last appears at once', async () => {
  const { list, box } = tall(3);
  // Waits until the first rows are drawn.
  for (let n = 0; n < 6; n++) await new Promise(requestAnimationFrame);
  list.show([0, 1, 2, 7], new Set([7]));
  await vi.waitFor(() => expect($$('p', box).map((row) => row.textContent)).toEqual(['0', '1', '2', '7']));
});

test('what one reads stays where it is while rows come and go around it', async () => {
  const { list, box } = tall(2000);
  for (let n = 0; n < 40; n++) {
    const before = seen(box);
    const at = before?.getBoundingClientRect().top ?? 0;
    box.scrollTop += 350;
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done, 5)));
    // The step is 350, so a row that is still there must stand 350 higher, within half a pixel.
    // Another shift would mean that the space above it changed and the scroll position didn't
    // follow.
    if (before?.isConnected) expect(before.getBoundingClientRect().top).toBeCloseTo(at - 350, 0);
  }
  const row = seen(box)!;
  const { top } = row.getBoundingClientRect();
  list.show([-3, -2, -1, ...list.items], new Set([-3, -2, -1]));
  // Read without waiting for a frame: the position must be right as soon as `show` returns.
  expect(row.getBoundingClientRect().top).toBe(top);
});

test('a list that changes out of sight is where one left it', async () => {
  const { list, box } = tall(2000);
  const frames = async () => {
    for (let n = 0; n < 6; n++) await new Promise(requestAnimationFrame);
  };
  for (let n = 0; n < 20; n++) {
    box.scrollTop += 800;
    await frames();
  }
  const row = seen(box)!;
  const { top } = row.getBoundingClientRect();
  // Hides the contents but not the box. The same items are then shown again, so the list has to
  // update while out of sight.
  box.style.contentVisibility = 'hidden';
  list.show(list.items);
  await frames();
  expect(row.isConnected).toBe(true);
  box.style.contentVisibility = '';
  await frames();
  expect(row.getBoundingClientRect().top).toBe(top);
});

test('a list that grew shorter out of sight has its rows where one comes back to', async () => {
  const box = h(html`<div style="height:600px;overflow-y:auto"><div></div></div>`);
  document.body.append(box);
  // The rows above are much lower than the visible ones.
  const row = (n: number) => html`<p style="margin:0;height:${n < 300 ? 20 : 500}px">${n}</p>`;
  const list = new LongList<number>(box.firstElementChild as HTMLElement, { key: (n) => n, row });
  const all = Array.from({ length: 320 }, (_, at) => at);
  // `content-visibility` hides only the contents; `display:none` takes the box itself away, with
  // its size.
  for (const way of ['content-visibility:hidden', 'display:none']) {
    list.show(all);
    await vi.waitFor(() => {
      box.scrollTop += 500;
      expect(Number(seen(box)?.textContent)).toBeGreaterThan(310);
    });
    const style = box.style.cssText;
    box.style.cssText += `;${way}`;
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done, 50)));
    // The 300 low rows take 6000 pixels and each further one 500. Row 311 in the middle means
    // about 11,200 scrolled, while 306 rows are only 9000 high.
    list.show(all.slice(0, 306));
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done, 50)));
    box.style.cssText = style;
    await vi.waitFor(() => expect(seen(box), way).toBeTruthy());
  }
});

test('a row that is higher than several windows stays until one has read it', async () => {
  const box = h(html`<div style="height:600px;overflow-y:auto"><div></div></div>`);
  document.body.append(box);
  // Odd rows are 7000 high, more than eleven boxes, so for many steps neither end of the row is in
  // sight.
  const row = (n: number) => html`<p style="margin:0;height:${n % 2 ? 7000 : 100}px">${n}</p>`;
  new LongList<number>(box.firstElementChild as HTMLElement, { key: (n) => n, row }).show([0, 1, 2, 3, 4, 5]);
  for (let n = 0; n < 40; n++) {
    box.scrollTop += 500;
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done, 5)));
    expect(seen(box), `at ${box.scrollTop}`).toBeTruthy();
  }
});

test('cards side by side stay in their columns while others come and go above them', async () => {
  const box = h(
    html`<div style="height:600px;width:300px;overflow-y:auto"><div style="display:grid;grid-template-columns:repeat(3,1fr);gap:8px"></div></div>`,
  );
  document.body.append(box);
  const list = new LongList<number>(box.firstElementChild as HTMLElement, {
    grid: true,
    height: 150,
    key: (n) => n,
    row: (n) => html`<p style="margin:0;height:${150 + (n % 4) * 30}px">${n}</p>`,
  });
  list.show(Array.from({ length: 500 }, (_, i) => i));
  for (let n = 0; n < 60; n++) {
    box.scrollTop += 400;
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done, 5)));
    // Three columns with gaps of 8 in a width of 300 begin near 0, 103 and 205, which round to 0,
    // 1 and 2. Card n belongs in column `n % 3`.
    const wrong = $$('p', box).filter((card) => Math.round((card.offsetLeft - box.offsetLeft) / 100) !== Number(card.textContent) % 3);
    expect(wrong.map(({ textContent }) => textContent)).toEqual([]);
    // The fourth card is right beneath the first. The highest card has 240, which makes 248 with
    // the gap, so 250 leaves no room for an empty line between.
    const [first, , , below] = $$('p', box);
    expect(below.offsetTop - first.offsetTop).toBeLessThan(250);
  }
  expect(Number(seen(box)?.textContent)).toBeGreaterThan(100);
  expect($$('p', box).length).toBeLessThan(150);
  const held = seen(box)!;
  const top = held.getBoundingClientRect().top;
  // Three cards are one full line, so the rest keep their columns.
  list.show(list.items.slice(3));
  expect(held.getBoundingClientRect().top).toBeCloseTo(top, 0);
});

test('many rows that cannot be drawn, also next to each other, keep no other row away', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Of 0 to 999, 334 numbers divide by 3; the 66 of them from 303 to 498 fail too, which leaves
  // 268.
  const { box } = tall(1000, (n) => n % 3 > 0 || (n > 300 && n < 500));
  const found = new Set<string>();
  await vi.waitFor(() => {
    box.scrollTop += 300;
    const rows = $$('p', box);
    for (const row of rows) found.add(row.textContent);
    expect(rows.length).toBeLessThan(150);
    expect(found.size).toBe(268);
  }, 10_000);
});

test('a row that cannot be drawn leaves the others alone', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const root = h(html`<div></div>`);
  const opened: string[] = [];
  const list = new LongList<{ id: number; name?: string }>(root, {
    key: ({ id }) => id,
    row: ({ name }) => html`<button class="item">${name!.trim()}<i data-act="more">…</i></button>`,
    acts: { open: ({ name }) => opened.push(`open ${name}`), more: ({ name }) => opened.push(`more ${name}`) },
  });
  list.show([{ id: 1, name: 'Анна' }, { id: 2 }, { id: 3, name: 'Вера' }]);
  expect(root.textContent).toBe('Анна…Вера…');
  // The second record has no name, so `trim` throws and it leaves no element: the second button
  // belongs to the third record. A click on the inner `i` must call `more` without `open`.
  $$('.item', root)[1].click();
  $$('i[data-act]', root)[0].click();
  expect(opened).toEqual(['open Вера', 'more Анна']);
});

test('a row that becomes another kind of element stays in its place', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const root = h(html`<div></div>`);
  const open = new Set([1, 2, 3]);
  const list = new LongList<number>(root, { key: (n) => n, row: (n) => (open.has(n) ? html`<button>${n}</button>` : html`<p>${n}</p>`) });
  list.show([1, 2, 3]);
  for (const change of [[1], [2], [1, 2]]) {
    // Switches the kind: `delete` returns false for a number that isn't in the set, which is then
    // added.
    for (const n of change) if (!open.delete(n)) open.add(n);
    list.refresh(...change);
    expect($$('*', root).map(({ localName, textContent }) => [localName, textContent])).toEqual(
      [1, 2, 3].map((n) => [open.has(n) ? 'button' : 'p', String(n)]),
    );
  }
});

test.each([1, 3])('row %i, at an end of the list, changes in its place and keeps the focus', (at) => {
  const root = h(html`<div></div>`);
  document.body.replaceChildren(root);
  let name = 'Анна';
  // `name` is read at each drawing, so `refresh` sees the new one.
  const list = new LongList<number>(root, { key: (n) => n, row: (n) => html`<button>${n === at ? name : n}</button>` });
  list.show([1, 2, 3]);
  list.rows[at - 1].focus();
  name = 'Вера';
  list.refresh(at);
  expect([list.rows.length, document.activeElement?.textContent]).toEqual([3, 'Вера']);
});

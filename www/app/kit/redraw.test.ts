/*
 * Checks that a redraw yields the wanted content while the focus, fields in use and foreign
 * content survive. Each test puts markup into the document, since only connected elements can hold
 * the focus, then redraws the same box with other markup and looks at what was kept.
 */
import { expect, test } from 'vitest';
import { $, $$, type Html, h, html } from './html';
import { redraw } from './redraw';

const row = (act: string, text = act): Html => html`<button data-act="${act}">${text}</button>`;

const shown = (content: Html): HTMLElement => {
  const box = h(html`<div>${content}</div>`);
  document.body.append(box);
  return box;
};

// In the last case, the first unnamed div is reused and gets a new button b, while the focused one
// goes with the second div. So the focus has to be passed on.
test.each([
  ['one more in front', html`${row('a')}${row('b')}`, html`<p>New</p>${row('a')}${row('b')}`],
  ['one less in front', html`<p>Old</p>${row('a')}${row('b')}`, html`${row('b')}`],
  ['another text', html`${row('b', 'Off')}`, html`${row('b', 'On')}`],
  ['a list less', html`<div>${row('a')}</div><div>${row('b')}</div>`, html`<div>${row('b')}</div>`],
])('%s: the page is as wanted, and the focus stays', (_, before, after) => {
  const box = shown(before);
  const focused = $('[data-act="b"]', box)!;
  focused.focus();
  redraw(box, after);
  expect(box.innerHTML).toBe(String(after));
  expect((document.activeElement as HTMLElement).dataset.act).toBe('b');
});

test('when a row is taken away, the next one has the focus, and after the last the one before', () => {
  const rows = (...ids: string[]) => html`${row('other')}${ids.map((id) => html`<button data-act="end" data-id="${id}">${id}</button>`)}`;
  const box = shown(rows('a', 'b', 'c'));
  $('[data-id="b"]', box)!.focus();
  redraw(box, rows('a', 'c'));
  expect(document.activeElement!.textContent).toBe('c');
  redraw(box, rows('a'));
  expect(document.activeElement!.textContent).toBe('a');
});

test.each([
  // Another tab may have moved the same slider.
  ['range', '40'],
  ['text', '30'],
])('a field of the type %s in use shows %s; another one takes the new value', (type, expected) => {
  // Assigning `value` below detaches a field from its attribute, so a redraw that changed just the
  // attribute would leave 30 showing.
  const fields = (value: number) =>
    html`<input type="${type}" data-id="a" value="${value}"><input type="${type}" data-id="b" value="${value}">`;
  const box = shown(fields(20));
  const [held, other] = $$<HTMLInputElement>('input', box);
  for (const field of [held, other]) field.value = '30';
  held.focus();
  redraw(box, fields(40));
  // Comparing the elements too proves that the inputs were updated in place, not replaced.
  expect([held.value, other.value, $$('input', box)]).toEqual([expected, '40', [held, other]]);
});

test('what somebody else has put into a place stays there', () => {
  const content = (more: boolean) => html`${more && html`<div>More</div>`}<div data-keep></div><div>Last</div>`;
  const box = shown(content(true));
  $('[data-keep]', box)!.append('Theirs');
  redraw(box, content(false));
  expect(box.textContent).toBe('TheirsLast');
  // The unnamed "More" must not take over the `data-keep` div, which is the next old element; it
  // is inserted before it.
  redraw(box, content(true));
  expect(box.textContent).toBe('MoreTheirsLast');
});

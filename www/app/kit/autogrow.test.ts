/*
 * Measures a real text area in the page, as heights exist only after layout. The sizes are 22 px a
 * line plus 26 px of padding: 3 lines give 92, and 12 would give 290 but stop at 168.
 */
import { expect, test } from 'vitest';
import { autoGrow } from './autogrow';
import { $, h, html } from './html';

test('a text area grows with its text up to a limit', () => {
  const box = h(
    html`<div><textarea rows="3" style="box-sizing:border-box;width:200px;padding:13px 4px;border:0;font:16px/22px sans-serif"></textarea></div>`,
  );
  document.body.append(box);
  const area = $<HTMLTextAreaElement>('textarea', box)!;
  const refit = autoGrow(area);
  const heights = [1, 3, 12, 1].map((lines) => {
    area.value = Array(lines).fill('строка').join('\n');
    // Setting `value` fires no `input` event.
    refit();
    return [area.offsetHeight, box.className, area.style.overflowY];
  });
  expect(heights).toEqual([
    [48, '', 'hidden'],
    [92, 'multi', 'hidden'],
    [168, 'multi', 'auto'],
    [48, '', 'hidden'],
  ]);
  box.remove();
});

/*
 * Keeps a text field in step with the active cell and lets the user edit the cell there. Drawing
 * fills the field from the selection, and drafts typed elsewhere are mirrored into it. The first
 * input starts an edit in the book, and `end` holds the function that finishes it, with true to
 * keep the text.
 */
import { $, h, html } from '#kit/html';
import { actionSheet } from '#kit/sheet';
import { editText } from '#office/editing';
import { FUNCTIONS } from '#office/formula';
import type { OpenBook } from './openbook';
import { areaName } from './selection';

/** The bar with the address and the content of the active cell. */
export function formulaBar(book: OpenBook): HTMLElement {
  const bar = h(html`
    <div class="of-fx">
      <output class="of-ref" aria-label="Выбрано">A1</output>
      <button class="of-fxb" title="Вставить функцию"><span aria-hidden="true">ƒx</span><span class="unseen">Вставить функцию</span></button>
      <textarea class="of-fin" rows="1" spellcheck="false" enterkeyhint="done" aria-label="Строка формул"
        placeholder="Значение или формула, например =СУММ(A1:A5)"></textarea>
    </div>`);
  const name = $('.of-ref', bar)!;
  const field = $<HTMLTextAreaElement>('.of-fin', bar)!;

  const draw = () => {
    const { active, area } = book.selection;
    name.textContent = areaName(area);
    // A focused field is left alone, or a redraw would overwrite what the user is typing.
    if (document.activeElement !== field) field.value = editText(book.sheet.cells.at(active.c, active.r));
  };
  book.onDraw(draw);
  book.onDraft = (text) => {
    if (document.activeElement !== field) field.value = text;
  };

  // Null while no edit was started from this bar, so leaving an untouched field changes no cell.
  let end: ((keep: boolean) => void) | null = null;
  const begin = () => {
    // `??=` starts the edit once; further inputs only pass on the draft.
    end ??= book.startEdit(
      () => field.value,
      () => {
        end = null;
      },
    );
    book.drafting(field.value);
  };
  field.addEventListener('input', begin);
  field.addEventListener('blur', () => {
    // When another window comes to the front, the field stays the page's `activeElement`: the edit goes on later.
    if (document.activeElement === field) return;
    end?.(true);
    draw();
  });
  field.addEventListener('keydown', (event) => {
    const enters = event.key === 'Enter';
    if (event.isComposing || !(enters || event.key === 'Escape')) return;
    event.preventDefault();
    end?.(enters);
    // Taking the focus away fires `blur`, which draws the field again from the stored cell. After
    // Escape, this removes the discarded text.
    book.grid.el.focus({ preventScroll: true });
    if (enters) book.move(0, 1);
  });

  $('.of-fxb', bar)!.addEventListener('click', async () => {
    const offered = [...FUNCTIONS.values()].filter(({ about }) => about);
    const items = offered.map((value) => ({ label: value.ru, sub: value.about, icon: 'cmd' as const, value }));
    end?.(false);
    const picked = await actionSheet(items, 'Вставить функцию');
    if (!picked) return;
    field.focus();
    // The bracket stays open for arguments, as in `=СУММ(`, unless `takes[1]` is 0: then `()` is
    // complete.
    field.value = `=${picked.ru}(${picked.takes[1] ? '' : ')'}`;
    // Setting `value` from code fires no `input` event, so the edit is started by hand.
    begin();
  });
  return bar;
}

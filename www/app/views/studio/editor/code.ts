import { withFrame } from '#core/async';
import { $, h, html } from '#kit/html';
import { letterOf } from '#kit/keys';
import { isDesk } from '#kit/pages';
import type { EditorTab } from '../studio';
import { editOf, leap } from './codekeys';
import { scrollBySelecting } from './dragging';
import { drawing } from './drawing';
import { languageOf } from './kinds';
import { sight } from './sight';
import type { Edit } from './typing';
import { Undo } from './undo';

/** The caret, scroll position and undo steps of a file whose tab isn't shown. */
export interface Place {
  caret: [from: number, to: number];
  top: number;
  left: number;
  undo: Undo;
}

export interface CodeView {
  el: HTMLElement;
  /** Call this after the file was renamed or its text replaced. */
  renew(): void;
  /** Call this after the element was added to the page. */
  begin(place?: Place): void;
  place(): Place;
  /** Makes the text read-only. */
  lock(on: boolean): void;
}

/** The editor for one text file. `changed` runs after every change. */
export function codeView(tab: EditorTab, changed: () => void): CodeView {
  const el = h(html`
    <div class="ds-code-view">
      <div class="ds-edit">
        <div class="ds-lines" aria-hidden="true"><pre></pre></div>
        <div class="ds-text">
          <div class="ds-code" aria-hidden="true"></div>
          <textarea wrap="off" spellcheck="false" autocapitalize="off" autocomplete="off" autocorrect="off"></textarea>
        </div>
      </div>
      <footer class="ds-foot"><span></span><span></span><span></span></footer>
    </div>`);
  const scroller = $('.ds-edit', el)!;
  const field = $<HTMLTextAreaElement>('textarea', el)!;
  const [where, path, language] = $('.ds-foot', el)!.children;
  const numbers = $('.ds-lines', el)!;
  const layer = drawing($('.ds-code', el)!, $('pre', numbers)!);
  const view = sight(scroller, numbers, $('.ds-text', el)!, field);
  let undo: Undo;
  let selected: Edit['select'] = [0, 0];
  let stood = { top: 0, left: 0 };

  const paint = () => layer.draw(tab.path, field.value, view.starts, ...view.lines());
  const paintSoon = withFrame(paint);
  const onScroll = () => {
    const { scrollTop, scrollLeft, clientHeight } = scroller;
    if (clientHeight) stood = { top: scrollTop, left: scrollLeft };
    if (layer.ends(...view.lines())) paintSoon();
  };
  scroller.addEventListener('scroll', onScroll, { passive: true });
  scrollBySelecting(scroller, numbers, field, view);
  // On a phone, another panel may cover the editor while a file opens or closes. It has no size then, so measuring and scrolling wait.
  let away = true;
  const resized = new ResizeObserver(() => {
    if (scroller.clientHeight) {
      view.fit();
      if (away) scroller.scrollTo(stood);
      paint();
    }
    away = !scroller.clientHeight;
  });
  resized.observe(scroller);

  const mark = () => {
    selected = [field.selectionStart, field.selectionEnd];
  };
  const showCaret = () => {
    mark();
    const [line, column] = view.spot(selected[0]);
    where.textContent = `Стр ${line + 1}, кол ${column + 1}`;
  };
  const take = () => {
    const before = selected;
    view.fit();
    showCaret();
    undo.note(field.value, before, selected);
  };
  const renew = () => {
    if (field.value !== tab.text) {
      field.value = tab.text ?? '';
      field.setSelectionRange(...selected);
    }
    field.ariaLabel = path.textContent = tab.path;
    language.textContent = languageOf(tab.path);
    take();
    paint();
  };

  const onChange = () => {
    tab.text = field.value;
    changed();
    take();
  };

  /** In a long text, setting the selection is slow even if it doesn't change. */
  const select = (from: number, to: number) => {
    if (field.selectionStart !== from || field.selectionEnd !== to) field.setSelectionRange(from, to);
  };
  /** Inserts text like typing, so that the browser fires its events. Returns false when it refuses. */
  const typed = ({ from, to, text }: Edit): boolean => {
    select(from, to);
    return document.execCommand(text ? 'insertText' : 'delete', false, text);
  };
  const reveal = (at: number) => {
    const [line, column] = view.spot(at);
    view.reveal(line, () => {
      paint();
      return layer.left(line, column);
    });
  };
  let editing = false;
  const edit = (wanted: Edit) => {
    const { from, to, text, select: now } = wanted;
    // `execCommand` is slow for many lines, `setRangeText` for a long text: each is used where it is fast.
    const isShort = text.split('\n', 5).length < 5;
    editing = true;
    if ((text || from !== to) && !(isShort && typed(wanted))) field.setRangeText(text, from, to);
    editing = false;
    select(...now);
    onChange();
    reveal(now[1]);
  };
  const turn = (again: boolean) => {
    const done = again ? undo.again() : undo.back();
    if (done) edit(done);
  };
  field.addEventListener('keydown', (event) => {
    if (event.key === 'Escape' && !event.isComposing) {
      // Tab indents in this field, so Escape is the way out for keyboard users. A second Escape closes the studio.
      event.preventDefault();
      return field.blur();
    }
    const to = leap(event, field, view);
    if (to !== undefined) {
      reveal(to);
      return event.preventDefault();
    }
    if (field.readOnly) return;
    mark();
    const letter = (event.ctrlKey || event.metaKey) && !event.altKey && letterOf(event);
    const undoes = letter === 'z' || letter === 'y';
    const done = !undoes && editOf(event, field);
    if (undoes || done) event.preventDefault();
    if (undoes) turn(letter === 'y' || event.shiftKey);
    if (done) edit(done);
  });
  // "Undo" from the browser's menu, or by shaking a phone.
  field.addEventListener('beforeinput', (event) => {
    if (!editing) mark();
    if (!event.inputType.startsWith('history')) return;
    event.preventDefault();
    turn(event.inputType === 'historyRedo');
  });
  field.addEventListener('input', () => {
    // The browser fires `input` for each line of an inserted text.
    if (editing) return;
    onChange();
    paintSoon();
  });
  for (const moment of ['click', 'keyup', 'select'] as const) field.addEventListener(moment, showCaret);

  return {
    el,
    renew,
    begin(place) {
      undo = place?.undo ?? new Undo(tab.text ?? '');
      renew();
      field.setSelectionRange(...(place?.caret ?? [0, 0]));
      if (isDesk()) field.focus({ preventScroll: true });
      stood = { top: place?.top ?? 0, left: place?.left ?? 0 };
      scroller.scrollTo(stood);
      showCaret();
      paint();
    },
    place: () => ({
      ...stood,
      caret: [field.selectionStart, field.selectionEnd],
      undo,
    }),
    lock(on) {
      field.readOnly = on;
      el.ariaBusy = String(on);
    },
  };
}

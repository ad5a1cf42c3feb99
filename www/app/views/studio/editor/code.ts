import { withFrame } from '#core/async';
import { $, h, html } from '#kit/html';
import { isDesk } from '#kit/pages';
import type { EditorTab } from '../studio';
import { highlight, type Mark, type Stretch } from './highlight';
import { languageOf } from './kinds';
import { comment, type Edit, indent, newLine } from './typing';

/** Where the caret and the window stood in a text that was left. */
export interface Place {
  caret: [from: number, to: number];
  top: number;
  left: number;
}

export interface CodeView {
  el: HTMLElement;
  /** The file has another name, or the service had another text for it. */
  renew(): void;
  /** To be called when it stands in the page. */
  begin(place?: Place): void;
  place(): Place;
}

/** The stretches of each line. */
function linesOf(stretches: readonly Stretch[]): Stretch[][] {
  const lines: Stretch[][] = [[]];
  for (const [text, mark] of stretches) {
    let from = 0;
    for (let to = text.indexOf('\n'); to >= 0; to = text.indexOf('\n', from)) {
      if (to > from) lines.at(-1)!.push([text.slice(from, to), mark]);
      lines.push([]);
      from = to + 1;
    }
    if (from < text.length) lines.at(-1)!.push([from ? text.slice(from) : text, mark]);
  }
  return lines;
}

const keyOf = (line: readonly Stretch[]): string => {
  let key = '';
  for (const [text, mark] of line) key += `${mark ?? '-'}${text}\n`;
  return key;
};

function rowOf(line: readonly Stretch[]): HTMLElement {
  const row = document.createElement('div');
  const marked = (text: string, mark: Mark) => {
    const part = document.createElement('i');
    part.className = mark;
    part.textContent = text;
    return part;
  };
  row.append(...line.map(([text, mark]) => (mark ? marked(text, mark) : text)));
  return row;
}

/** Draws a text in its colours. Only the lines that differ from the last time are made anew. */
function painter(layer: HTMLElement, numbers: HTMLElement): (path: string, text: string) => void {
  let drawn: string[] = [];
  return (path, text) => {
    const lines = linesOf(highlight(path, text));
    const keys = lines.map(keyOf);
    const shorter = Math.min(keys.length, drawn.length);
    let same = 0;
    while (same < shorter && keys[same] === drawn[same]) same++;
    let tail = 0;
    while (tail < shorter - same && keys.at(-1 - tail) === drawn.at(-1 - tail)) tail++;

    const before = drawn.length - tail;
    const next = layer.children[before] ?? null;
    for (let at = before - 1; at >= same; at--) layer.children[at].remove();
    const fresh = document.createDocumentFragment();
    for (const line of lines.slice(same, lines.length - tail)) fresh.append(rowOf(line));
    layer.insertBefore(fresh, next);
    if (keys.length !== drawn.length) numbers.textContent = keys.map((_, at) => at + 1).join('\n');
    drawn = keys;
  };
}

/** The editor of one text. `changed` runs after every change of it. */
export function codeView(tab: EditorTab, changed: () => void): CodeView {
  const el = h(html`
    <div class="ds-code-view">
      <div class="ds-edit">
        <pre class="ds-lines" aria-hidden="true"></pre>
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
  const paint = painter($('.ds-code', el)!, $('.ds-lines', el)!);
  const paintSoon = withFrame(() => paint(tab.path, field.value));

  const showCaret = () => {
    const before = field.value.slice(0, field.selectionStart);
    where.textContent = `Стр ${before.split('\n').length}, кол ${before.length - before.lastIndexOf('\n')}`;
  };
  const renew = () => {
    if (field.value !== tab.text) field.value = tab.text ?? '';
    field.ariaLabel = path.textContent = tab.path;
    language.textContent = languageOf(tab.path);
    paint(tab.path, field.value);
    showCaret();
  };

  const edit = ({ from, to, text, select }: Edit) => {
    field.setSelectionRange(from, to);
    // Unlike a value that is set, this can be undone. It tells of itself as typing does.
    if (text || from !== to) document.execCommand(text ? 'insertText' : 'delete', false, text);
    field.setSelectionRange(...select);
    showCaret();
  };
  const editOf = (event: KeyboardEvent): Edit | undefined => {
    const { value, selectionStart, selectionEnd } = field;
    const control = event.ctrlKey || event.metaKey;
    if (event.isComposing || event.altKey) return undefined;
    if (event.key === 'Tab' && !control) return indent(value, selectionStart, selectionEnd, event.shiftKey);
    if (event.key === 'Enter' && !control) return newLine(value, selectionStart, selectionEnd);
    // On a Russian layout the slash lies elsewhere.
    if (control && (event.key === '/' || event.code === 'Slash')) return comment(value, selectionStart, selectionEnd);
    return undefined;
  };
  field.addEventListener('keydown', (event) => {
    const done = editOf(event);
    if (!done) return;
    event.preventDefault();
    edit(done);
  });
  field.addEventListener('input', () => {
    tab.text = field.value;
    changed();
    paintSoon();
    showCaret();
  });
  for (const moment of ['click', 'keyup'] as const) field.addEventListener(moment, showCaret);

  return {
    el,
    renew,
    begin(place) {
      renew();
      field.setSelectionRange(...(place?.caret ?? [0, 0]));
      if (isDesk()) field.focus({ preventScroll: true });
      scroller.scrollTo(place?.left ?? 0, place?.top ?? 0);
      showCaret();
    },
    place: () => ({
      caret: [field.selectionStart, field.selectionEnd],
      top: scroller.scrollTop,
      left: scroller.scrollLeft,
    }),
  };
}

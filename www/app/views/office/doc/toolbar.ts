/*
 * Draws the formatting bar and connects it to a Surface. TOOLS ties a button's name to its title,
 * sign and action: buttons() writes the name into data-act, and onActs gets the actions under the
 * same names. An action formats through a command, restyles the chosen lines, or inserts
 * something. In the other direction, a change of the selection makes show() ask the browser which
 * states hold and mark the buttons to match. The signal given to drawToolbar ends the listening on
 * the document, which would otherwise outlast the bar.
 */
import {
  mdiFormatAlignCenter,
  mdiFormatAlignJustify,
  mdiFormatAlignLeft,
  mdiFormatAlignRight,
  mdiFormatClear,
  mdiFormatIndentDecrease,
  mdiFormatIndentIncrease,
  mdiFormatListBulleted,
  mdiFormatListNumbered,
  mdiFormatPageBreak,
  mdiImageOutline,
  mdiLinkVariant,
  mdiMarker,
  mdiRedo,
  mdiTable,
  mdiUndo,
} from '@mdi/js?office';
import { onActs } from '#kit/actions';
import { $$, fill, type Html, html } from '#kit/html';
import { toolIcon } from '#kit/toolicon';
import { choosePicture, insertLink, insertPageBreak, insertTable } from './insert';
import { toggleList } from './lists';
import { align, indent, type LineStyle, outdent, setStyle } from './styles';
import type { Surface } from './surface';

interface Tool {
  title: string;
  sign: Html;
  /**
   * The result is unknown because some tools may work asynchronously; the caller drops it.
   */
  run(surface: Surface): unknown;
  /** The name for `document.queryCommandState`, which tells whether the button is pressed. */
  state?: string;
}

/**
 * One command name serves both ways here: format carries it out, and queryCommandState is asked
 * about it.
 */
const letters = (title: string, sign: Html, command: string): Tool => ({
  title,
  sign,
  run: (surface) => surface.format(command),
  state: command,
});
/**
 * Here the two names differ: for the centre button, align gets "center", while "justifyCenter" is
 * only asked about and not run as a command.
 */
const side = (title: string, icon: string, value: string, state: string): Tool => ({
  title,
  sign: toolIcon(icon),
  run: (surface) => surface.restyle((lines) => align(lines, value)),
  state,
});
const list = (title: string, icon: string, tag: 'ul' | 'ol', state: string): Tool => ({
  title,
  sign: toolIcon(icon),
  run: (surface) => surface.restyle((lines) => toggleList(lines, tag)),
  state,
});
const tool = (title: string, icon: string, run: Tool['run']): Tool => ({ title, sign: toolIcon(icon), run });

/**
 * With satisfies, the keys stay literal types, so buttons() accepts only names that exist here.
 */
const TOOLS = {
  undo: tool('Отменить (Ctrl+Z)', mdiUndo, (surface) => surface.undo()),
  redo: tool('Повторить (Ctrl+Y)', mdiRedo, (surface) => surface.redo()),
  bold: letters('Жирный (Ctrl+B)', html`<b>Ж</b>`, 'bold'),
  italic: letters('Курсив (Ctrl+I)', html`<i>К</i>`, 'italic'),
  underline: letters('Подчёркнутый (Ctrl+U)', html`<u>Ч</u>`, 'underline'),
  strike: letters('Зачёркнутый', html`<s>З</s>`, 'strikeThrough'),
  left: side('По левому краю', mdiFormatAlignLeft, 'left', 'justifyLeft'),
  center: side('По центру', mdiFormatAlignCenter, 'center', 'justifyCenter'),
  right: side('По правому краю', mdiFormatAlignRight, 'right', 'justifyRight'),
  justify: side('По ширине', mdiFormatAlignJustify, 'justify', 'justifyFull'),
  bullets: list('Маркированный список', mdiFormatListBulleted, 'ul', 'insertUnorderedList'),
  numbers: list('Нумерованный список', mdiFormatListNumbered, 'ol', 'insertOrderedList'),
  outdent: tool('Уменьшить отступ', mdiFormatIndentDecrease, (surface) => surface.restyle(outdent)),
  indent: tool('Увеличить отступ', mdiFormatIndentIncrease, (surface) => surface.restyle(indent)),
  link: tool('Ссылка', mdiLinkVariant, insertLink),
  picture: tool('Картинка', mdiImageOutline, choosePicture),
  table: tool('Таблица', mdiTable, insertTable),
  pageBreak: tool('Разрыв страницы', mdiFormatPageBreak, insertPageBreak),
  plain: tool('Очистить формат', mdiFormatClear, (surface) => surface.format('removeFormat')),
} satisfies Record<string, Tool>;

const STYLES: Record<LineStyle, string> = {
  p: 'Обычный',
  h1: 'Заголовок 1',
  h2: 'Заголовок 2',
  h3: 'Заголовок 3',
  blockquote: 'Цитата',
};
const SIZES = [9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 36, 48];

const buttons = (...names: (keyof typeof TOOLS)[]): Html[] =>
  names.map((name) => {
    const { title, sign } = TOOLS[name];
    return html`<button type="button" data-act="${name}" title="${title}" aria-label="${title}">${sign}</button>`;
  });

/**
 * The name is also the command that the colour handlers pass to the surface, so it can't be
 * changed freely. The colour shown on the bar comes from --c, not from the input.
 */
const colour = (name: string, title: string, sign: Html, value: string): Html => html`
  <label title="${title}" style="--c:${value}">${sign}<i></i><input type="color" name="${name}" value="${value}" aria-label="${title}"></label>`;

export function drawToolbar(tool: HTMLElement, surface: Surface, signal: AbortSignal): void {
  fill(
    tool,
    html`
      <div class="of-tb" role="toolbar" aria-label="Оформление">
        ${buttons('undo', 'redo')}<hr>
        <select name="style" title="Стиль" aria-label="Стиль">
          ${Object.entries(STYLES).map(([value, label]) => html`<option value="${value}">${label}</option>`)}
        </select>
        <select name="size" title="Размер шрифта" aria-label="Размер шрифта">
          <option value="">Размер</option>${SIZES.map((size) => html`<option>${size}</option>`)}
        </select><hr>
        ${buttons('bold', 'italic', 'underline', 'strike')}
        ${colour('foreColor', 'Цвет текста', html`A`, '#d93025')}
        ${colour('hiliteColor', 'Выделение', toolIcon(mdiMarker, 20), '#fff59d')}<hr>
        ${buttons('left', 'center', 'right', 'justify')}<hr>
        ${buttons('bullets', 'numbers', 'outdent', 'indent')}<hr>
        ${buttons('link', 'picture', 'table', 'pageBreak', 'plain')}
      </div>`,
  );
  const bar = tool.firstElementChild as HTMLElement;
  // Without this, the text would lose its caret, and a phone's keyboard would close.
  bar.addEventListener('pointerdown', (event) => (event.target as Element).closest('button') && event.preventDefault());
  // Only presses on buttons are held back, because a select needs the default action to open.
  bar.addEventListener('mousedown', (event) => (event.target as Element).closest('button') && event.preventDefault());
  onActs(bar, Object.fromEntries(Object.entries(TOOLS).map(([name, { run }]) => [name, () => void run(surface)])), { signal });

  // Found by their order in the markup: a select added before or between these two would shift
  // them.
  const [style, size] = $$<HTMLSelectElement>('select', bar);
  style.onchange = () => {
    // Read before the reset below, which changes style.value as well.
    const chosen = style.value as LineStyle;
    style.selectedIndex = 0;
    surface.restyle((lines) => setStyle(lines, chosen));
  };
  size.onchange = () => {
    const chosen = size.value;
    // Goes back to the entry with the empty value, so that choosing 14 twice in a row is a change
    // both times. Setting the index from code fires no change event.
    size.selectedIndex = 0;
    surface.setSize(chosen);
  };
  for (const field of $$<HTMLInputElement>('[type=color]', bar)) {
    field.oninput = () => {
      field.parentElement!.style.setProperty('--c', field.value);
      // Taking the focus would close the palette.
      surface.preview(field.name, field.value);
    };
    // While a colour is still being picked, input events only preview it; the change event at the
    // end applies it.
    field.onchange = () => surface.format(field.name, field.value);
  }

  // Tools without a state, such as undo or link, are left out. A tool with one must also be drawn
  // above, or its button would be null and show() would fail.
  const states = Object.entries(TOOLS).flatMap(([name, { state }]) =>
    state ? [{ state, button: bar.querySelector<HTMLElement>(`[data-act="${name}"]`)! }] : [],
  );
  const show = () => {
    // The browser answers for the selection of the whole document, so with the focus outside the
    // surface the buttons keep their last look.
    if (!surface.el.contains(document.activeElement)) return;
    for (const { state, button } of states) {
      const on = document.queryCommandState(state);
      button.classList.toggle('on', on);
      button.ariaPressed = String(on);
    }
  };
  let asked = 0;
  document.addEventListener(
    'selectionchange',
    () => {
      // Several selection changes before the next frame lead to a single show(). Cancelling 0 or a
      // frame that has already run does nothing.
      cancelAnimationFrame(asked);
      asked = requestAnimationFrame(show);
    },
    { signal },
  );
}

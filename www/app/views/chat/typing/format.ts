/*
 * Draws the buttons that put markup around the selected text of a message field. They come from
 * one table, and a tap brings its key back through `data-name` to `apply`, which looks up the
 * marks and types them over the selection. The text and its bounds are read before that, because
 * typing moves them.
 */
import { onActs } from '#kit/actions';
import { fill, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { haptic } from '#kit/touch';
import { typeOver } from '#kit/typeover';
import './typing.css';

interface Format {
  icon: IconName;
  hint: string;
  open: string;
  close: string;
}

const ADDRESS = 'https://';

/** The markup of message texts, in the order of the bar. */
const FORMATS: Record<string, Format> = {
  b: { icon: 'bold', hint: 'Жирный', open: '**', close: '**' },
  i: { icon: 'italic', hint: 'Курсив', open: '__', close: '__' },
  s: { icon: 'strike', hint: 'Зачёркнутый', open: '~~', close: '~~' },
  sp: { icon: 'eyeOff', hint: 'Спойлер', open: '||', close: '||' },
  code: { icon: 'code', hint: 'Моноширинный', open: '`', close: '`' },
  q: { icon: 'quote', hint: 'Цитата', open: '> ', close: '' },
  link: { icon: 'link', hint: 'Ссылка', open: '[', close: `](${ADDRESS})` },
};

function apply(field: HTMLTextAreaElement, name: string): void {
  const { open, close } = FORMATS[name];
  const { selectionStart: start, selectionEnd: end } = field;
  const text = field.value.slice(start, end);
  // A quote mark belongs to a line, so each selected line gets its own; the other marks wrap the
  // selection once, line breaks included.
  const lines = name === 'q' ? text.split('\n') : [text];
  typeOver(field, lines.map((line) => open + line + close).join('\n'), start, end);
  // The placeholder address is selected, so that typing replaces it.
  const address = start + open.length + text.length + 2;
  // With "cd" selected in "ab cd", `address` is 3 + 1 + 2 + 2 = 8, the last 2 being "](", and 8 to
  // 16 is selected.
  if (name === 'link') field.setSelectionRange(address, address + ADDRESS.length);
  haptic(6);
}

/** Draws the formatting buttons. */
export function drawFormats(bar: HTMLElement, field: HTMLTextAreaElement): void {
  const button = ([name, { icon: sign, hint }]: [string, Format]) =>
    html`<button class="icon-btn" data-act="format" data-name="${name}" title="${hint}" aria-label="${hint}">${icon(sign, 19)}</button>`;
  fill(bar, html`${Object.entries(FORMATS).map(button)}`);
  onActs(bar, { format: ({ dataset }) => apply(field, dataset.name!) });
}

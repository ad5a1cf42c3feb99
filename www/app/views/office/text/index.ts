/*
 * Edits a plain text file in a textarea. The bytes are decoded once at the start, and `save` turns
 * the text back into the encoding and line ends found then. A stored draft takes the place of the
 * file's text, but the encoding still comes from the file.
 */
import { fill, h, html } from '#kit/html';
import { readyToType } from '#kit/overlays';
import { toast } from '#kit/toast';
import { canHold, decoded, encoded, lineEndsOf } from '#office/decode';
import { extOf } from '../kinds';
import { printHtml } from '../print';
import type { EditorFactory } from '../types';
import './text.css';

/** A longer line would freeze the page for seconds with every key press, since browsers lay out a line as a whole. */
const LONGEST_LINE = 300_000;
/** Finding line breaks in a long word takes quadratic time, unless the browser may break anywhere. */
const LONG_WORD = /\S{10000}/;

function readable(text: string): string {
  for (let at = 0; at < text.length; ) {
    // Without a further line break `indexOf` gives -1, the sum is 0, and the end lies past the
    // text, which ends the loop. For "ab\ncd" the ends are 3 and 6.
    const end = text.indexOf('\n', at) + 1 || text.length + 1;
    if (end - at > LONGEST_LINE) throw new Error('В файле слишком длинные строки. Скачайте его и откройте в другой программе');
    at = end;
  }
  return text;
}

export const textEditor: EditorFactory = async ({ body, foot, name, setDirty, draft }, bytes) => {
  const field = h<HTMLTextAreaElement>(html`<textarea class="plain-text" spellcheck="false" aria-label="Текст"></textarea>`);
  const file = decoded(bytes ?? new Uint8Array());
  // A textarea turns every line end into "\n", so the file's own ones have to be noted before.
  const withEnds = lineEndsOf(file.text);
  field.value = typeof draft === 'string' ? draft : readable(file.text);
  const count = () => {
    const { value } = field;
    field.classList.toggle('unbroken', LONG_WORD.test(value));
    // An empty text counts as one line.
    const lines = value.split('\n').length;
    fill(foot, html`<span>Строк: ${lines}</span><span>Знаков: ${value.length}</span>`);
  };
  field.addEventListener('input', () => {
    setDirty(true);
    count();
  });
  count();
  body.replaceChildren(field);
  // Setting a textarea's value moves the cursor to the end; the document should open at its
  // beginning.
  field.setSelectionRange(0, 0);
  readyToType(field);

  return {
    ext: () => extOf(name()) || 'txt',
    draft: () => field.value,
    save: async () => {
      const text = withEnds(field.value);
      const fits = canHold(file.encoding, text);
      // The file is saved all the same, and the type of the blob then names UTF-8.
      if (!fits) toast('В кодировке файла нет некоторых знаков, поэтому он сохраняется в UTF-8', 6000);
      return new Blob([encoded(text, file.encoding)], { type: `text/plain;charset=${fits ? file.encoding.name : 'utf-8'}` });
    },
    print: (title) =>
      printHtml(html`<pre style="white-space:pre-wrap;overflow-wrap:anywhere;font:11pt Consolas,monospace">${field.value}</pre>`, title),
  };
};

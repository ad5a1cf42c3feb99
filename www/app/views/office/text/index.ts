import { fill, h, html } from '#kit/html';
import { readyToType } from '#kit/overlays';
import { decodeText } from '#office/decode';
import { extOf } from '../kinds';
import { printHtml } from '../print';
import type { EditorFactory } from '../types';
import './text.css';

export const textEditor: EditorFactory = async ({ body, foot, name, setDirty }, bytes) => {
  const field = h<HTMLTextAreaElement>(html`<textarea class="plain-text" spellcheck="false" aria-label="Текст"></textarea>`);
  field.value = bytes ? decodeText(bytes) : '';
  const count = () => {
    const { value } = field;
    const lines = value.split('\n').length;
    fill(foot, html`<span>Строк: ${lines}</span><span>Знаков: ${value.length}</span>`);
  };
  field.addEventListener('input', () => {
    setDirty(true);
    count();
  });
  count();
  body.replaceChildren(field);
  field.setSelectionRange(0, 0);
  readyToType(field);

  return {
    ext: () => extOf(name()) || 'txt',
    save: async () => new Blob([field.value], { type: 'text/plain;charset=utf-8' }),
    print: (title) =>
      printHtml(html`<pre style="white-space:pre-wrap;overflow-wrap:anywhere;font:11pt Consolas,monospace">${field.value}</pre>`, title),
  };
};

/*
 * Builds the reference page by turning each title and sample of `SECTIONS` into a block with a
 * copy button, then opens it and handles its clicks. A button carries only its index in
 * `SECTIONS`, so the text copied is the raw sample and not the coloured markup.
 */
import { onActs } from '#kit/actions';
import { copyText } from '#kit/clipboard';
import { type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { namedFor } from '#kit/rows';
import { highlight } from '../editor/highlight';
import { SECTIONS } from './sections';
import '../editor/marks.css';
import './docs.css';

const code = (text: string): Html[] => highlight('main.js', text).map(([part, mark]) => html`<i class="${mark ?? ''}">${part}</i>`);

/**
 * A sample is coloured as JavaScript only if some line ends with a semicolon; the terminal
 * commands and the sandbox limits have none and stay plain text.
 */
const section = ([title, sample]: [string, string], at: number): Html => html`
  <section>
    <h2>${title}</h2>
    <div data-theme="dark">
      <pre class="ds-code dark" tabindex="0" aria-label="${title}">${sample.includes(';\n') ? code(sample) : sample}</pre>
      <button type="button" class="btn small" data-act="copy" data-at="${at}" ${namedFor(title)('Копировать')}>${icon('copy', 18)}Копировать</button>
    </div>
  </section>`;

/** The reference for scripts, with examples to copy. */
export function openDevDocs(): void {
  const body = h(html`
    <div class="page-body ds-docs">
      <p>
        Скрипты ботов Vantiro пишутся на JavaScript и работают прямо на нашем сервере — свой хостинг не нужен. Проект может состоять
        из многих файлов: модулей, JSON, картинок и сайта.
      </p>
      ${SECTIONS.map(section)}
    </div>`);
  page({ title: 'Справка по скриптам', body });
  onActs(body, { copy: ({ dataset }) => void copyText(SECTIONS[Number(dataset.at)][1]) });
}

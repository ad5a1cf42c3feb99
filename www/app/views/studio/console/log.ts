/*
 * Builds the log panel of the studio: a row of filter buttons above a box of log lines. Single
 * lines and stored batches both go through `logLines`, which keeps them sorted and limited to
 * `MOST`. New errors are reported to the studio so that it can mark the log.
 */
import { choices } from '#kit/choices';
import { $, h, html } from '#kit/html';
import type { Log, Studio } from '../studio';
import './console.css';
import { logLines } from './lines';

const FILTERS = { all: 'Все', info: 'Инфо', warn: 'Предупреждения', error: 'Ошибки' };
const MOST = 800;

/** The output of the running bot. */
export function logPanel(studio: Studio, el: HTMLElement): Log {
  el.append(
    h(html`
      <div class="chips" role="radiogroup" aria-label="Строки журнала">
        ${Object.entries(FILTERS).map(([value, label]) => html`<button type="button" class="chip" role="radio" data-value="${value}">${label}</button>`)}
      </div>`),
    h(html`<div tabindex="0" role="log" aria-label="Журнал"></div>`),
  );
  const box = $('[role="log"]', el)!;
  const lines = logLines(box, MOST);
  // The filter works by CSS, so it also applies to later lines.
  choices($('.chips', el)!, (filter) => {
    box.dataset.only = filter;
    lines.toEnd();
  }).choose('all');

  return {
    addLog(entry) {
      lines.add(entry);
      if (entry.level === 'error') studio.markLog();
    },
    addLogs(entries, missed) {
      // Errors are counted in the box and not in `entries`, since `addAll` skips lines that are
      // already shown and those alone shouldn't mark the log again.
      const errors = () => box.querySelectorAll('.error').length;
      const before = errors();
      lines.addAll(entries, missed);
      if (errors() > before) studio.markLog();
    },
    clearLog: lines.clear,
    logShown: lines.toEnd,
  };
}

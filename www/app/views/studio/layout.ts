/*
 * Decides which panel of the studio is in front. A wide window has tabs for the three bottom
 * panels, a narrow one for all five, and `state.bottom` and `state.mobile` remember the two
 * choices separately. Choosing a bottom panel ends in `arrive`, which brings the log or the
 * hosting panel up to date.
 */
import { after } from '#core/async';
import { type Choices, choices } from '#kit/choices';
import { $, type Html, html } from '#kit/html';
import { isDesk } from '#kit/pages';
import type { BottomPanel, Layout, Studio, StudioPanel } from './studio';

const NAMES: Record<StudioPanel, string> = { files: 'Файлы', code: 'Код', term: 'Терминал', logs: 'Журнал', host: 'Хостинг' };
const BOTTOM: BottomPanel[] = ['term', 'logs', 'host'];
const ALL: StudioPanel[] = ['files', 'code', ...BOTTOM];

const isBottom = (panel: StudioPanel): panel is BottomPanel => panel !== 'files' && panel !== 'code';

const bar = (panels: StudioPanel[], label: string): Html => html`
  <div class="tabbar" role="tablist" aria-label="${label}">
    <i class="slide-mark"></i>${panels.map(
      (panel) => html`
        <button type="button" role="tab" data-value="${panel}">
          ${NAMES[panel]}${panel === 'logs' && html`<i class="ds-alert" role="img" aria-label="есть ошибки" hidden></i>`}
        </button>`,
    )}
  </div>`;

/** The panels of a narrow window, one at a time. */
export const mobileBar = bar(ALL, 'Части студии');
/** The panels below the editor of a wide window. */
export const bottomBar = bar(BOTTOM, 'Под редактором');

export function layout(studio: Studio): Layout {
  const { state, signal } = studio;
  const { el } = studio.entry;
  const tabs = <P extends StudioPanel>(place: string, show: (panel: P) => void): Choices =>
    choices($(`${place} > .tabbar`, el)!, (panel) => show(panel as P));
  // Both tab bars contain a log tab with its own dot, so both dots change together.
  const mark = (on: boolean) => {
    for (const alert of el.querySelectorAll<HTMLElement>('.ds-alert')) alert.hidden = !on;
  };

  // In a wide window the answer is always a bottom panel, even while the user is working in the
  // editor.
  const front = (): StudioPanel => (isDesk() ? state.bottom : state.mobile);
  /** Runs when another panel becomes visible. */
  const arrive = () => {
    if (front() === 'logs') {
      mark(false);
      studio.logShown();
    }
    if (front() === 'host') {
      // The known record is painted at once, and the fresh one repaints the panel when it arrives.
      studio.paintHost();
      void studio.loadInfo();
    }
  };
  const setBottom = (panel: BottomPanel) => {
    state.bottom = panel;
    el.dataset.bottom = panel;
    bottom.choose(panel);
    arrive();
    if (panel === 'term' && isDesk()) after(30, studio.focusTerminal, signal);
  };
  const setMobile = (panel: StudioPanel) => {
    state.mobile = panel;
    el.dataset.panel = panel;
    mobile.choose(panel);
    // A bottom panel chosen in the narrow bar also becomes the choice for the wide window. Files
    // and code leave `state.bottom` as it was.
    if (isBottom(panel)) setBottom(panel);
  };
  const bottom = tabs('.ds-bottom > header', setBottom);
  const mobile = tabs('.ds-pg', setMobile);
  // Crossing this width can bring another panel to the front without a tap: with `code` and `logs`
  // chosen, widening the window reveals the log, and its dot has to go out.
  matchMedia('(min-width: 900px)').addEventListener('change', arrive, { signal });

  return {
    setBottom,
    setMobile,
    front,
    bring: (panel) => (isDesk() ? setBottom(panel) : setMobile(panel)),
    markLog() {
      if (front() !== 'logs') mark(true);
    },
  };
}

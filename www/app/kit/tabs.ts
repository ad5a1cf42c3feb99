import { choices } from './choices';
import { $, fill, type Html, h, html } from './html';

export interface Pane {
  label: string | Html;
  /** Fills the pane each time it is shown. The signal fires when another pane takes its place. */
  draw(pane: HTMLElement, signal: AbortSignal): void;
}

interface Options<K extends string> {
  /** For screen readers. */
  label: string;
  start?: K;
  /** A segmented control in place of an underlined bar. For few and short names. */
  segments?: boolean;
  signal?: AbortSignal;
}

export interface Tabs<K extends string> {
  readonly current: K;
  show(key: K): void;
  /** Changes the label of a tab, as for a number in it. */
  relabel(key: K, label: string | Html): void;
}

/** Tabs inside a page. */
export function tabs<K extends string>(box: HTMLElement, panes: Record<K, Pane>, options: Options<K>): Tabs<K> {
  const { label, segments, signal } = options;
  const keys = Object.keys(panes) as K[];
  let current = options.start ?? keys[0];
  let shown = new AbortController();

  const bar = h(html`
    <div class="${segments ? 'segmented' : 'tabbar'}" role="tablist" aria-label="${label}">
      <i class="slide-mark"></i>${keys.map(
        (key) => html`<button type="button" role="tab" data-value="${key}" aria-selected="${key === current}">${panes[key].label}</button>`,
      )}
    </div>`);
  const draw = () => {
    shown.abort();
    shown = new AbortController();
    // A new element each time, so that late work on the old one shows nowhere.
    const pane = h(html`<div class="pane" role="tabpanel"></div>`);
    pane.ariaLabel = $(`[data-value="${current}"]`, bar)!.textContent;
    bar.nextElementSibling?.remove();
    bar.after(pane);
    panes[current].draw(pane, shown.signal);
  };
  fill(box, bar);
  const group = choices(bar, (key) => {
    current = key as K;
    draw();
  });
  signal?.addEventListener('abort', () => shown.abort());
  draw();
  // On narrow phones the bar scrolls. This shows the chosen tab.
  const first = $('[aria-selected="true"]', bar)!;
  bar.scrollLeft = first.offsetLeft + first.offsetWidth - bar.clientWidth;

  return {
    get current() {
      return current;
    },
    show(key) {
      current = key;
      group.choose(key);
      draw();
    },
    relabel(key, name) {
      fill($(`[data-value="${key}"]`, bar)!, html`${name}`);
    },
  };
}

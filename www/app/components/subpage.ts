import { bus } from '#core/bus';
import { type Settings, saveSettings, settings } from '#core/settings';
import { type Act, onActs } from '#kit/actions';
import { $, fill, type Html, h, html } from '#kit/html';
import { page } from '#kit/pages';
import { flip, switchRow } from '#kit/rows';

type Switch = { [K in keyof Settings]-?: Settings[K] extends boolean ? K : never }[keyof Settings];

/** A switch of this device, by the name of its setting. It works on every `subPage`. */
export const toggle = (key: Switch, label: string, options: Parameters<typeof switchRow>[3] = {}): Html =>
  switchRow('toggle', label, settings[key], { ...options, id: key });

const flipSetting: Act = (element) => saveSettings({ [element.dataset.id as Switch]: flip(element) });

export interface SubPage {
  body: HTMLElement;
  signal: AbortSignal;
  draw(): void;
  close(): void;
}

/** Where a control stands on its page, so that the focus finds it again when the page is drawn anew. */
function placeOf(element: Element | null): string | null {
  if (!(element instanceof HTMLElement)) return null;
  const { act, id, value } = element.dataset;
  if (element instanceof HTMLInputElement && element.name) return `[name="${CSS.escape(element.name)}"]`;
  const marks = Object.entries({ act, id, value }).filter(([, mark]) => mark !== undefined);
  return marks.map(([name, mark]) => `[data-${name}="${CSS.escape(mark!)}"]`).join('') || null;
}

/**
 * A page of the settings: drawn whole by `render`, and again whenever the user's profile changes. It keeps its place, the
 * focus, and a slider that is being moved. `acts` are its rows' taps; `drawn` runs after every drawing.
 */
export function subPage(title: string, render: () => Html, acts: Record<string, Act> = {}, drawn?: (body: HTMLElement) => void): SubPage {
  const body = h(html`<div class="page-body"></div>`);
  const { signal, close } = page({ title, body });
  let sliding = false;
  let late = false;

  const draw = () => {
    late = sliding;
    if (sliding) return;
    const place = body.contains(document.activeElement) ? placeOf(document.activeElement) : null;
    const { scrollTop } = body;
    fill(body, render());
    body.scrollTop = scrollTop;
    if (place) $(place, body)?.focus({ preventScroll: true });
    drawn?.(body);
  };
  body.addEventListener('pointerdown', ({ target }) => {
    sliding = target instanceof HTMLInputElement && target.type === 'range';
  });
  for (const end of ['pointerup', 'pointercancel'])
    window.addEventListener(
      end,
      () => {
        sliding = false;
        if (late) draw();
      },
      { signal },
    );
  onActs(body, { toggle: flipSetting, ...acts });
  bus.on('me:changed', draw, { signal });
  draw();
  return { body, signal, draw, close };
}

import type { AccountSwitch } from '#common/people/switches';
import { privacyNow, setPrivacy } from '#core/account/changeme';
import { bus } from '#core/bus';
import { type Settings, saveSettings, settings } from '#core/settings';
import { type Act, onActs, showError } from '#kit/actions';
import { type Html, h, html } from '#kit/html';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { flip, switchRow } from '#kit/rows';

/** The names of boolean fields. */
type SwitchOf<T> = { [K in keyof T]-?: NonNullable<T[K]> extends boolean ? K : never }[keyof T];
type Switch = SwitchOf<Settings>;
type Options = Parameters<typeof switchRow>[3];

/** A switch for a setting of this device. It works on every `subPage`. */
export const toggle = (key: Switch, label: string, options?: Options): Html =>
  switchRow('toggle', label, settings[key], { ...options, id: key });

/** A switch for a setting of the account, which all its devices share. */
export const accountToggle = (key: AccountSwitch, label: string, options?: Options): Html =>
  switchRow('accountToggle', label, !!privacyNow()[key], { ...options, id: key });

const flipSetting: Act = (element) => saveSettings({ [element.dataset.id as Switch]: flip(element) });

export interface SubPage {
  body: HTMLElement;
  signal: AbortSignal;
  draw(): void;
  close(): void;
}

/**
 * A page of settings, drawn by `render` and again whenever the profile or a setting changes. `redraw` keeps the focus and moving sliders.
 * `acts` handle taps; `drawn` runs after every drawing. Add listeners only to the page's body, or to elements that are always there.
 */
export function subPage(title: string, render: () => Html, acts: Record<string, Act> = {}, drawn?: (body: HTMLElement) => void): SubPage {
  const body = h(html`<div class="page-body"></div>`);
  const { signal, close } = page({ title, body });
  const draw = () => {
    redraw(body, render());
    drawn?.(body);
  };
  const flipAccount: Act = (element) => {
    setPrivacy(element.dataset.id as AccountSwitch, flip(element), draw).catch(showError);
  };
  onActs(body, { toggle: flipSetting, accountToggle: flipAccount, ...acts });
  for (const change of ['me:changed', 'settings'] as const) bus.on(change, draw, { signal });
  draw();
  return { body, signal, draw, close };
}

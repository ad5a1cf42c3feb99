import { showError } from './actions';
import { type Html, html } from './html';
import { type IconName, icon } from './icons';
import { haptic } from './touch';

/** The colours of icon tiles. */
export type Tint = 'violet' | 'blue' | 'cyan' | 'green' | 'orange' | 'pink' | 'red' | 'grey';

/** Calls a button by what it does, as an attribute of it. */
export type Named = (label: string) => Html;

/** For the buttons of a row: each says whose it is, too. Those of a whole list would all sound the same. */
export const namedFor =
  (whose: string): Named =>
  (label) =>
    // Some tell a number behind a colon already.
    html`aria-label="${label}${label.includes(':') ? ',' : ':'} ${whose}"`;

type Content = string | number | Html | null | undefined | false;

/** Facts with a dot between any two that share a line. An empty one leaves no dot, nor does the end of a line. */
export const facts = (...parts: Content[]): Html =>
  html`<span class="facts">${parts.filter(Boolean).map((part, at) => html`<span>${at > 0 && html`<i> · </i>`}${part}</span>`)}</span>`;

interface RowOptions {
  icon?: IconName;
  /** Puts the icon on a tile of this colour. */
  tint?: Tint;
  /** In the icon's place: an avatar, a cover. */
  picture?: Html;
  /** A smaller second line. */
  sub?: Content;
  /** What the row stands for, as `data-id`. */
  id?: string | number;
  danger?: boolean;
  disabled?: boolean;
}

function front({ icon: name, tint, picture }: RowOptions): Html | undefined {
  if (picture || !name) return picture;
  return tint ? html`<span class="tile ${tint}">${icon(name, 20)}</span>` : icon(name, 22);
}

const words = (label: Content, { sub }: RowOptions): Html => html`<span class="grow">${label}${sub && html`<small>${sub}</small>`}</span>`;

const button = (attributes: Html, label: Content, options: RowOptions, end: Html): Html => html`
  <button type="button" class="item${options.danger && ' danger'}" ${attributes} ${options.id !== undefined && html`data-id="${options.id}"`} ${options.disabled && html`disabled`}>
    ${front(options)}${words(label, options)}${end}
  </button>`;

/** A row that leads somewhere or does something, named to `onActs` by `act`. A value may stand at its end. */
export const row = (act: string, label: Content, options: RowOptions & { value?: Content } = {}): Html =>
  button(
    html`data-act="${act}"`,
    label,
    options,
    html`${options.value && html`<span class="value">${options.value}</span>`}${!options.danger && icon('chevron', 20)}`,
  );

/** A row that tells something and does nothing. */
export const factRow = (label: Content, value: Content, options: RowOptions = {}): Html =>
  html`<div class="item">${front(options)}${words(label, options)}<span class="value">${value}</span></div>`;

/** A row that is on or off: `flip` turns it over. */
export const switchRow = (act: string, label: Content, on: boolean, options: RowOptions = {}): Html =>
  button(html`data-act="${act}" role="switch" aria-checked="${on}"`, label, options, html`<span class="switch"></span>`);

/** One of many that can be chosen together: `flip` turns it over. */
export const checkRow = (act: string, label: Content, on: boolean, options: RowOptions = {}): Html =>
  button(html`data-act="${act}" role="checkbox" aria-checked="${on}"`, label, options, html`<span class="check"></span>`);

/** One of several of which one is chosen: `choices` listens around them. */
export const choiceRow = (value: string, label: Content, on: boolean, options: RowOptions = {}): Html =>
  button(html`data-value="${value}" role="radio" aria-checked="${on}"`, label, options, html`<span class="check radio"></span>`);

/** Turns a switch or a check over and tells how it stands now. When `save` fails, it turns back and the user is told why. */
export function flip(element: HTMLElement, save?: (on: boolean) => Promise<unknown>): boolean {
  const on = element.ariaChecked !== 'true';
  haptic(6);
  element.ariaChecked = String(on);
  save?.(on).catch((error) => {
    element.ariaChecked = String(!on);
    showError(error);
  });
  return on;
}

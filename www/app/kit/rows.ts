import { showError } from './actions';
import { type Html, html } from './html';
import { type IconName, icon } from './icons';
import { haptic } from './touch';

/** The colours of icon tiles. */
export type Tint = 'violet' | 'blue' | 'cyan' | 'green' | 'orange' | 'pink' | 'red' | 'grey';

/** Makes the `aria-label` of a button. */
export type Named = (label: string) => Html;

/**
 * Labels the buttons of a row with the row's name, as "Удалить: Анна". Otherwise all rows would have the same buttons for screen readers.
 */
export const namedFor =
  (whose: string): Named =>
  (label) =>
    // Some labels have a colon already.
    html`aria-label="${label}${label.includes(':') ? ',' : ':'} ${whose}"`;

type Content = string | number | Html | null | undefined | false;

/** Short facts, joined with dots. A dot is hidden at the end of a line. */
export const facts = (...parts: Content[]): Html =>
  html`<span class="facts">${parts.filter(Boolean).map((part, at) => html`<span>${at > 0 && html`<i> · </i>`}${part}</span>`)}</span>`;

interface RowOptions {
  icon?: IconName;
  /** The colour of the tile behind the icon. */
  tint?: Tint;
  /** In place of the icon: an avatar, a cover. */
  picture?: Html;
  sub?: Content;
  /** Becomes `data-id`. */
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

/** A row that leads somewhere or does something. `onActs` gets its `act`. */
export const row = (act: string, label: Content, options: RowOptions & { value?: Content } = {}): Html =>
  button(
    html`data-act="${act}"`,
    label,
    options,
    html`${options.value && html`<span class="value">${options.value}</span>`}${!options.danger && icon('chevron', 20)}`,
  );

/** A row without an action. */
export const factRow = (label: Content, value: Content, options: RowOptions = {}): Html =>
  html`<div class="item">${front(options)}${words(label, options)}<span class="value">${value}</span></div>`;

/** A row with a switch. `flip` changes it. */
export const switchRow = (act: string, label: Content, on: boolean, options: RowOptions = {}): Html =>
  button(html`data-act="${act}" role="switch" aria-checked="${on}"`, label, options, html`<span class="switch"></span>`);

/** A row with a check box. `flip` changes it. */
export const checkRow = (act: string, label: Content, on: boolean, options: RowOptions = {}): Html =>
  button(html`data-act="${act}" role="checkbox" aria-checked="${on}"`, label, options, html`<span class="check"></span>`);

/** A row with a radio button. `choices` handles its group. */
export const choiceRow = (value: string, label: Content, on: boolean, options: RowOptions = {}): Html =>
  button(html`data-value="${value}" role="radio" aria-checked="${on}"`, label, options, html`<span class="check radio"></span>`);

/** Changes a switch or check box and returns its new state. If `save` fails, it changes back and the user sees the error. */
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

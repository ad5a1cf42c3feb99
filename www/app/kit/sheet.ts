import { oneStop } from './arrows';
import { $$, fill, type Html, h, html } from './html';
import { type IconName, icon } from './icons';
import { placeMenu } from './menuplace';
import { openPanel } from './panel';
import { pull } from './pull';
import { scale } from './scale';
import { isDesk } from './side';

export interface SheetOptions {
  title?: string | Html;
  /** Strings are escaped. */
  body?: string | Html | HTMLElement;
  foot?: string | Html | HTMLElement;
  /** As high as the window allows, whatever its content. */
  full?: boolean;
  /** On wide windows, a menu at the pressed button or the pointer. */
  menu?: boolean;
  /** Set for sheets that a page or link opens. They ignore presses that were meant for something else. */
  unasked?: boolean;
  /** Asked before the user closes the sheet: null when nothing would be lost, else whether they agree to lose it. */
  mayLeave?(): Promise<boolean> | null;
  onClose?(): void;
}

export interface Sheet {
  el: HTMLElement;
  body: HTMLElement;
  /** Fires when the sheet closes. */
  signal: AbortSignal;
  close(): void;
}

const fillWith = (element: Element, content: string | Html | HTMLElement): void => {
  if (typeof content === 'string') element.textContent = content;
  else fill(element, content);
};

/** Opens a sheet from the bottom edge. */
export function sheet({ title, body = '', foot, full, menu, unasked, mayLeave, onClose }: SheetOptions): Sheet {
  const floats = menu && isDesk();
  const el = h(html`
    <div class="sheet${full && ' full'}${floats && ' menu'}">
      ${!floats && html`<i class="sheet-grab"></i>`}
      ${title && html`<header class="sheet-head"><h2>${title}</h2>${!floats && html`<button class="icon-btn" data-close aria-label="Закрыть">${icon('close')}</button>`}</header>`}
      <div class="sheet-body"></div>
      ${foot !== undefined && html`<div class="sheet-foot"></div>`}
    </div>`);
  el.ariaLabel = el.querySelector('h2')?.textContent || 'Меню';
  const content = el.querySelector<HTMLElement>('.sheet-body')!;
  fillWith(content, body);
  if (foot !== undefined) fillWith(el.querySelector('.sheet-foot')!, foot);
  const { close, dismiss, signal } = openPanel(el, { unasked, leave: 450, mayLeave, onClose });
  el.querySelector('[data-close]')?.addEventListener('click', dismiss);
  if (floats) placeMenu(el, signal);
  else pullDown(el, dismiss, signal);
  return { el, body: content, close, signal };
}

const scrolled = (from: Element, within: Element): boolean => {
  for (let at: Element | null = from; at && at !== within; at = at.parentElement) if (at.scrollTop > 0) return true;
  return false;
};

/** Closes the sheet when a finger pulls it down far enough. Content that can scroll up scrolls instead. */
function pullDown(el: HTMLElement, close: () => void, signal: AbortSignal): void {
  pull(el, {
    axis: 'y',
    mayStart: (_, target) => !scrolled(target, el),
    follow(distance) {
      el.classList.add('dragging');
      el.style.transform = `translateY(${distance / scale()}px)`;
    },
    release(distance) {
      el.classList.remove('dragging');
      el.style.removeProperty('transform');
      if (distance > 110) close();
    },
    signal,
  });
}

export interface ActionItem<T = string> {
  label: string;
  sub?: string;
  icon?: IconName;
  /** What `actionSheet` resolves to; the label by default. */
  value?: T | null;
  danger?: boolean;
  /** Marks the present choice. */
  current?: boolean;
}

/** Offers a list of actions. Resolves to the value of the chosen one, or null. Falsy items are skipped. */
export function actionSheet<T = string>(
  items: readonly (ActionItem<T> | null | undefined | false | '')[],
  title: string | Html = '',
): Promise<T | null> {
  const present = items.filter((item) => !!item);
  return new Promise((resolve) => {
    let picked: T | null = null;
    const { el, body, close, signal } = sheet({
      title,
      menu: true,
      body: html`<div class="actions">${present.map(
        (item, i) => html`
          <button class="${item.danger ? 'action danger' : 'action'}" data-i="${i}" ${item.current && html`aria-current="true"`}>${icon(item.icon ?? 'chevron')}
            <span class="grow">${item.label}${item.sub && html`<small>${item.sub}</small>`}</span>${item.current && icon('check', 20)}</button>`,
      )}</div>`,
      onClose: () => resolve(picked),
    });
    const rows = () => $$('.action', body);
    oneStop(body, { rows, signal });
    // While the sheet itself has the focus, an arrow key leads to its rows.
    el.addEventListener('keydown', ({ target, key }) => {
      if (target === el && /^Arrow(Up|Down)$/.test(key))
        rows()
          .at(key === 'ArrowDown' ? 0 : -1)
          ?.focus();
    });
    body.addEventListener('click', (event) => {
      const button = (event.target as Element).closest<HTMLElement>('.action');
      if (!button) return;
      const { value, label } = present[Number(button.dataset.i)];
      picked = value ?? (label as T);
      close();
    });
  });
}

/*
 * Renders the row of open files, one tab for each entry of `open`. The buttons carry an act name
 * and the path as data attributes, and no handlers are attached here.
 */
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { base } from '../files/paths';
import type { Studio } from '../studio';
import { fileIc } from './kinds';

/**
 * The current tab is found by identity, so `cur` has to be the very object in `open`.
 */
export const tabsHtml = ({ open, cur }: Pick<Studio['state'], 'open' | 'cur'>): Html =>
  html`${open.map((tab) => {
    const { label, colour } = fileIc(tab.path);
    const name = base(tab.path);
    return html`
    <span class="${tab === cur && 'active'}" data-id="${tab.path}">
      <button type="button" data-act="tab" data-id="${tab.path}" title="${tab.path}" aria-current="${tab === cur}">
        <span class="ds-kind" style="--c:${colour}" aria-hidden="true">${label}</span><b>${name}</b>
        ${tab.dirty && html`<i class="ds-dirty" role="img" aria-label="Не сохранён"></i>`}
      </button>
      <button type="button" class="icon-btn" data-act="close" data-id="${tab.path}" aria-label="Закрыть ${name}">${icon('close', 16)}</button>
    </span>`;
  })}`;

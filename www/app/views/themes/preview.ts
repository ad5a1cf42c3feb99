/*
 * Shows one theme in a sheet with a sample conversation, from where it can be shared, put on and,
 * by its author, edited. `previewTheme` takes a record as it is or fetches it by public name, and
 * both ways end in `show`, which builds the sheet and then connects its buttons.
 */
import { plural, quoted } from '#common/format';
import type { ThemeRecord } from '#common/records/themes';
import { api } from '#core/api';
import { ignore } from '#core/async';
import { checkUser, number, object, record, text } from '#core/records';
import { showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { $, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { nameHtml, vb } from '#kit/names';
import { stillWanted } from '#kit/pages';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { applyTheme, isInForce } from './apply';
import { editTheme } from './editor';
import { mock } from './mock';
import { shareTheme } from './share';

/**
 * The lists on the page of themes use this check too, so a change here affects them as well.
 */
export const checkTheme = record<ThemeRecord>(
  { id: number, slug: text, name: text, data: object, author: checkUser, installs: number },
  ['id', 'data'],
  { name: '', installs: 0 },
);

/**
 * The three forms follow Russian plurals: 21 takes the first, 3 the second and 11 the third.
 */
const installs = (n: number): string => plural(n, 'установка', 'установки', 'установок');

/**
 * A theme without an author gives `false`, and the sheet then has no such row.
 */
const author = ({ author: who, installs: n }: ThemeRecord): Html | false =>
  !!who &&
  html`
  <div class="item th-author">
    ${avatar(who, 26)}<span class="grow"><span class="line">${nameHtml(who, 'name')}${vb(who)}</span></span><span class="value">${installs(n)}</span>
  </div>`;

function show(theme: ThemeRecord, onEdit?: () => void, unasked?: boolean): void {
  const { name, slug, data, mine } = theme;
  // The button's label is settled when the sheet is built, by whether the theme is in force at
  // that moment.
  const { el, body, close } = sheet({
    title: name,
    unasked,
    body: html`
      ${mock(data, true)}
      ${author(theme)}
      <div class="qa-row th-acts">
        <button type="button" class="qa th-share">${icon('share')}Поделиться</button>
        ${mine && html`<button type="button" class="qa th-edit">${icon('edit')}Изменить</button>`}
      </div>`,
    foot: html`<button type="button" class="btn primary wide">${isInForce(data) ? html`${icon('check', 20)}Тема включена` : 'Применить тему'}</button>`,
  });
  $('.th-share', body)!.onclick = () => void shareTheme(theme);
  // The button exists only in the user's own themes, so the same condition has to guard the
  // lookup.
  if (mine)
    $('.th-edit', body)!.onclick = () => {
      close();
      editTheme(theme, onEdit);
    };
  // Looked up in `el`, not in `body`, because the button is in the foot of the sheet.
  $('.sheet-foot > .btn', el)!.onclick = () => {
    // After a refusal the sheet stays open, and nothing is announced or counted.
    if (!applyTheme(data, name)) return;
    haptic(20);
    toast(`Тема ${quoted(name)} включена`);
    // The service only counts how many users have the theme.
    api.post(`/api/themes/${encodeURIComponent(slug)}/install`).catch(ignore);
    // Doesn't wait for the count, so a slow or failed request can't hold the sheet open.
    close();
  };
}

/**
 * Shows a theme, given by its public name or record. `onEdit` runs after its author has changed it. `unasked`: another
 * page has opened it.
 */
export async function previewTheme(theme: string | ThemeRecord, onEdit?: () => void, unasked?: boolean): Promise<void> {
  if (typeof theme !== 'string') return show(theme, onEdit);
  // Taken before the request and asked after it, so that a late reply doesn't open a sheet the
  // user no longer expects. An error is shown in either case.
  const wanted = stillWanted();
  try {
    const found = await api.get(`/api/themes/${encodeURIComponent(theme)}`, { as: checkTheme });
    if (wanted()) show(found, onEdit, unasked);
  } catch (error) {
    showError(error);
  }
}

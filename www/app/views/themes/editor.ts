/*
 * Edits a theme, new or existing, on a page with a live preview. A checked copy of the theme is
 * held in `data`; the inputs write to it and the preview is drawn from it, while the name is read
 * from its field only when needed. Nothing reaches the service before saving, but the theme can be
 * tried on earlier. Saving sends the theme, applies what the service returned, closes the page and
 * then may offer to share it.
 */
import { LENGTHS } from '#common/limits';
import type { ThemeData, ThemeRecord } from '#common/records/themes';
import { followSliders, sliderRow } from '#components/looks';
import { api } from '#core/api';
import { resender } from '#core/net/resend';
import { busy, onActs } from '#kit/actions';
import { choices, segmented } from '#kit/choices';
import { confirmDlg } from '#kit/dialog';
import { field } from '#kit/form';
import { $, colour, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { flip, switchRow } from '#kit/rows';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { applyTheme, checkTheme } from './apply';
import { mock } from './mock';
import { FIELDS, type Field } from './presets';
import { shareTheme } from './share';
import { turner } from './sides';

/** A theme to edit, or a new one without an id. */
export type Draft = ThemeRecord | { id?: undefined; name: string; data: ThemeData; public?: boolean };

const resend = resender();

const SIDES = [
  { value: 'dark', label: html`${icon('moon')}Тёмная` },
  { value: 'light', label: html`${icon('sun')}Светлая` },
];

const colourRow = ([name, label]: [string, string], data: ThemeData): Html => {
  // The grey is only shown for a colour the theme lacks. It enters the theme only if the user
  // picks it.
  const value = colour(data[name as Field]) ?? '#888888';
  return html`
    <label class="item">
      <span class="grow">${label}</span><span class="value th-code">${value}</span>
      <span class="th-colour" style="--c:${value}"><input type="color" name="${name}" value="${value}" aria-label="${label}"></span>
    </label>`;
};

/** The editor for all colours of a theme. `onDone` runs after it was saved or deleted. */
export function editTheme(theme: Draft, onDone?: () => void): void {
  // Decides between changing and creating, and whether there is a button to delete.
  const own = theme.id !== undefined;
  // `checkTheme` builds a new object, so edits don't touch the caller's theme if the user leaves
  // without saving.
  let data: ThemeData = checkTheme(theme.data);
  let listed = !!theme.public;
  let changed = false;
  const turn = turner();

  const { el, close } = page({
    title: own ? 'Изменить тему' : 'Новая тема',
    body: html`
      <div class="page-body">
        <div class="set-live th-live"></div>
        ${field('name', 'Название темы', { value: theme.name, max: LENGTHS.theme })}
        <div class="set-modes th-side">${segmented('Основа', SIDES, data.base)}</div>
        <h2 class="section">Цвета</h2>
        <div class="list th-colours"></div>
        <h2 class="section">Скругление сообщений</h2>
        <div class="list">${sliderRow('radius', 'Скругление', data.radius ?? 18, { min: 4, max: 28 })}</div>
        <div class="list th-after">${switchRow('list', 'Опубликовать в каталоге', listed, {
          icon: 'globe',
          tint: 'blue',
          sub: 'Тему смогут найти и установить все пользователи',
        })}</div>
        <button type="button" class="btn wide th-after" data-act="wear">${icon('eye', 20)}Примерить сейчас</button>
        ${own && html`<button type="button" class="btn danger wide th-delete" data-act="delete">${icon('trash', 20)}Удалить тему</button>`}
      </div>`,
    // Without a change there is no question, only null. Otherwise the result of the dialog is
    // turned into a plain boolean.
    mayLeave: () => (changed ? confirmDlg('Закрыть без сохранения?', '', 'Закрыть', true).then((agreed) => !!agreed) : null),
  });
  const foot = h(
    html`<div class="sheet-foot"><button type="button" class="btn primary wide">${icon('check', 20)}${own ? 'Сохранить' : 'Сохранить тему'}</button></div>`,
  );
  el.append(foot);

  const [live, colours, name] = [$('.th-live', el)!, $('.th-colours', el)!, $<HTMLInputElement>('[name="name"]', el)!];
  const drawLive = () => fill(live, mock(data, true));
  const drawColours = () => fill(colours, html`${Object.entries(FIELDS).map((one) => colourRow(one, data))}`);
  drawLive();
  drawColours();

  followSliders(el);
  el.addEventListener('input', ({ target }) => {
    changed = true;
    const input = target as HTMLInputElement;
    // A new name counts as a change, but it isn't part of `data` and the preview needs no redraw.
    if (input === name) return;
    if (input.name === 'radius') data.radius = input.valueAsNumber;
    else {
      // The row is updated in place. Drawing all rows anew would replace the very input whose
      // colour picker is open.
      data[input.name as Field] = input.value;
      input.parentElement!.style.setProperty('--c', input.value);
      $('.th-code', input.closest('label')!)!.textContent = input.value;
    }
    drawLive();
  });
  choices($('.th-side > .segmented', el)!, (side) => {
    changed = true;
    // Changing the side can change any colour, so here the rows are drawn again along with the
    // preview.
    data = turn(data, side as 'dark' | 'light');
    drawLive();
    drawColours();
  });

  async function remove(): Promise<void> {
    if (!(await confirmDlg('Удалить тему?', '', 'Удалить', true))) return;
    // If this throws, the steps below don't run: the page stays open and `onDone` isn't called.
    await api.del(`/api/themes/${theme.id}`);
    toast('Тема удалена');
    close();
    onDone?.();
  }

  async function save(): Promise<void> {
    // A name of nothing but spaces becomes empty and is refused below, before any request.
    const body = { name: name.value.trim(), data, public: listed };
    if (!body.name) {
      toast('Введите название темы');
      return name.focus();
    }
    const make = (key: string) => api.post<ThemeRecord>('/api/themes', { ...body, key });
    // An existing theme is addressed by its id. A new one has none yet, so it goes through
    // `resend`, which supplies the key sent along with it.
    const saved = await (own ? api.patch<ThemeRecord>(`/api/themes/${theme.id}`, body) : resend(body, make));
    // Applies the record from the answer, not the local draft. If it doesn't fit on the device,
    // `applyTheme` shows its own toast. The theme is saved all the same, so the page still closes.
    if (applyTheme(saved.data, saved.name)) toast(listed ? 'Тема сохранена и опубликована 🎉' : 'Тема сохранена и включена');
    haptic(20);
    close();
    onDone?.();
    // Sharing is offered for each new theme, and for an existing one only if it is published.
    if (own && !listed) return;
    const share = await actionSheet([{ label: 'Поделиться темой', icon: 'share' }], 'Готово!');
    if (share) await shareTheme(saved);
  }

  onActs(el, {
    list(element) {
      changed = true;
      listed = flip(element);
    },
    wear() {
      // Applies the draft without saving it. `changed` stays as it is, so leaving still asks, and
      // leaving doesn't bring the former look back.
      if (applyTheme(data, name.value.trim())) toast('Тема применена — так она выглядит');
    },
    delete: (button) => void busy(button, remove),
  });
  const button = foot.firstElementChild as HTMLElement;
  // This button has no `data-act`, so it gets its handler directly.
  button.onclick = () => void busy(button, save);
}

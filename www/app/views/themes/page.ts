/*
 * Builds the page of themes: the one in use, the built-in ones, the user's own and the catalogue.
 * Each tile carries its action and id in data attributes, and the handlers find the theme from
 * them, in `PRESETS` or among the records drawn so far. The two lists from the service load
 * separately, and an edit reloads both. A change of settings redraws the theme in use and marks
 * the tiles again, so handlers that put on or drop a theme don't touch the page themselves.
 */
import { quoted } from '#common/format';
import { all } from '#core/records';
import '#components/looks';
import type { ThemeData, ThemeRecord } from '#common/records/themes';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { settings } from '#core/settings';
import { type Act, onActs } from '#kit/actions';
import { choices, segmented } from '#kit/choices';
import { $, $$, each, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { remote } from '#kit/remote';
import { actionSheet } from '#kit/sheet';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';
import { applyTheme, dropTheme, isInForce } from './apply';
import { editTheme } from './editor';
import { mock } from './mock';
import { PRESETS } from './presets';
import { checkTheme, previewTheme } from './preview';
import './themes.css';

/**
 * The user's themes and the catalogue come in the same form, so one check serves both requests.
 */
const answer = all(checkTheme);

const ORDERS = [
  { value: 'top', label: 'Популярные' },
  { value: 'new', label: 'Новые' },
];

/**
 * The id becomes text in `data-id`, so records with a numeric id have to be looked up by its
 * string form.
 */
const card = (act: string, id: string | number, name: string, data: ThemeData, more?: Html): Html => html`
  <button type="button" class="set-tile" data-act="${act}" data-id="${id}">
    ${mock(data)}<span class="name">${name}</span>${more && html`<small>${more}</small>`}
  </button>`;

/**
 * `public` is a reserved word in modules and can't name a variable, hence `listed`.
 */
const place = ({ public: listed, installs }: ThemeRecord): Html =>
  listed ? html`${icon('globe', 14)}в каталоге · ${installs}` : html`${icon('lock', 14)}только у вас`;

/** The theme in use. */
function now(): Html {
  // A custom theme may have an empty name and then gets a general title. The button that drops it
  // is there only while one is in use.
  const theme = settings.customTheme;
  return html`
    ${theme ? mock(theme) : html`<span class="tile">${icon('palette', 28)}</span>`}
    <div class="grow"><small>Сейчас</small><h2>${theme ? theme.name || 'Своя тема' : 'Стандартная тема'}</h2></div>
    ${theme && html`<button type="button" class="btn small" data-act="usual">Стандартная</button>`}`;
}

/** The page with the user's themes, the built-in ones and those that others have published. */
export function openThemes(): void {
  const { el, signal } = page({
    title: 'Темы оформления',
    body: html`
      <div class="page-body">
        <div class="th-now"></div>
        <button type="button" class="btn primary wide th-create" data-act="create">
          ${icon('palette', 28)}<span>Создать тему<small>Свои цвета всего приложения</small></span>
        </button>
        <h2 class="section">Готовые</h2>
        <div class="set-tiles">${Object.entries(PRESETS).map(([key, preset]) => card('preset', key, preset.name, preset))}</div>
        <div class="th-mine"></div>
        <h2 class="section">Каталог тем</h2>
        ${segmented('Порядок', ORDERS, 'top')}
        <div class="th-all"></div>
      </div>`,
  });
  // Records of both lists by id as text. Nothing is removed on a reload, so a tile still on the
  // page finds its record; a theme in both lists has one entry, the one drawn last.
  const shown = new Map<string, ThemeRecord>();
  // The `!` holds because `cards` stores a record before it makes the tile.
  const dataOf = ({ dataset: { act, id = '' } }: HTMLElement): ThemeData =>
    act === 'preset' ? PRESETS[id as keyof typeof PRESETS] : shown.get(id)!.data;

  // Has to run after each redraw, since new tiles come without a mark. It compares the data of
  // themes, so the same theme can be marked in both lists.
  const markCards = () => {
    for (const tile of $$('.set-tile', el)) {
      const worn = isInForce(dataOf(tile));
      tile.classList.toggle('active', worn);
      tile.ariaCurrent = worn ? 'true' : null;
    }
  };
  const drawNow = () => {
    fill($('.th-now', el)!, now());
    markCards();
  };
  const cards = (themes: ThemeRecord[], more: (theme: ThemeRecord) => Html): Html => {
    for (const theme of themes) shown.set(String(theme.id), theme);
    return html`<div class="set-tiles">${each(themes, (theme) => card('theme', theme.id, theme.name, theme.data, more(theme)))}</div>`;
  };

  // Stays false after a failed request, which makes the next load of the catalogue ask for the
  // user's themes again.
  let hasMine = false;
  async function loadMine(): Promise<void> {
    // A failure leaves the section as it was, without a message. The signal is checked again
    // because the page can be closed during the wait.
    const themes = await api.get('/api/themes/mine', { as: answer, signal }).catch(() => null);
    if (!themes || signal.aborted) return;
    hasMine = true;
    // With no themes, the heading goes as well.
    fill($('.th-mine', el)!, themes.length ? html`<h2 class="section">Мои темы</h2>${cards(themes, place)}` : html``);
    markCards();
  }

  let order = 'top';
  const catalogue = remote<ThemeRecord[]>($('.th-all', el)!, {
    // Also starts the first load of the user's themes; `openThemes` has no other call for it.
    // `order` is read at each call, so a reload asks for the order chosen last.
    load() {
      // After a lost connection, both lists are missing: one "try again" loads both.
      if (!hasMine) void loadMine();
      return api.get(`/api/themes?sort=${order}`, { as: answer, signal });
    },
    draw(themes) {
      // Hides the imported `all` inside this function.
      const all = themes.length
        ? cards(themes, ({ author, installs }) => html`<span class="name">${author?.name}</span> · ${installs}`)
        : emptyState('palette', 'Пока никто не опубликовал тему — станьте первым!');
      fill($('.th-all', el)!, all);
      markCards();
    },
    waits: html`<div class="th-wait"><i class="spin"></i></div>`,
    signal,
  });
  choices($('.segmented', el)!, (chosen) => {
    // Has to be set before the reload, because `load` reads it.
    order = chosen;
    void catalogue.reload(true);
  });

  // An edited theme can stand in both lists, so both are fetched.
  const refresh = () => {
    void loadMine();
    void catalogue.reload();
  };
  // Passes no id or slug, so the editor starts a new theme instead of changing a stored one.
  const edit = (name: string, data: ThemeData) => editTheme({ name, data }, refresh);
  const openPreset: Act = async ({ dataset }) => {
    const preset = PRESETS[dataset.id as keyof typeof PRESETS];
    const { name } = preset;
    const way = await actionSheet(
      [
        { label: 'Применить', icon: 'check', value: 'wear' },
        { label: 'Взять за основу и изменить', icon: 'edit', value: 'edit' },
      ],
      name,
    );
    // If the sheet is closed without a choice, neither line applies. The message depends on the
    // result of `applyTheme`, which can refuse a theme.
    if (way === 'edit') edit(`${name} (моя)`, preset);
    if (way === 'wear' && applyTheme(preset)) toast(`Тема ${quoted(name)} включена`);
  };
  onActs(el, {
    usual() {
      dropTheme();
      toast('Стандартная тема');
    },
    create: () => edit('Моя тема', settings.customTheme ?? PRESETS.midnight),
    preset: openPreset,
    theme: ({ dataset }) => previewTheme(shown.get(dataset.id!)!, refresh),
  });
  bus.on('settings', drawNow, { signal });
  // Marks the built-in tiles, which are already on the page; the two lists mark their own once
  // they arrive.
  drawNow();
}

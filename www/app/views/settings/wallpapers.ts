/*
 * Lets the user choose the wallpaper for chats and tells the name of the chosen one. One setting
 * holds the choice as text: a built-in key, 'shop:' with the key of a bought wallpaper, or
 * 'custom:' with the user's own picture. Tiles save their key at once, except that animated ones
 * need Premium. The names of bought wallpapers come from the device's storage, not from a request.
 */
import '#components/looks';
import { offerPremium } from '#components/offerpremium';
import { ls } from '#core/ls';
import { saveIfFits, saveSettings, settings } from '#core/settings';
import { state } from '#core/state';
import { busy } from '#kit/actions';
import { choices } from '#kit/choices';
import { dataAddress, pickFiles, shrinkPicture } from '#kit/files';
import { $, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { toast } from '#kit/toast';
import { ANIM_WALLPAPERS, isAnimWallpaper, WALLPAPER_NAMES, WALLPAPERS, wallpaperCss } from '#media/wallpapers';
import './settings.css';

/** The name of the chosen wallpaper. */
export function wallpaperName(): string {
  // Built-in names come first, then the stored names from the shop. 'shop:rain' gives the stored
  // name of 'rain', or a general label if none is stored; what is left counts as the user's own
  // picture.
  const { wallpaper } = settings;
  if (Object.hasOwn(WALLPAPER_NAMES, wallpaper)) return WALLPAPER_NAMES[wallpaper];
  return bought()[wallpaper] ?? (wallpaper.startsWith('shop:') ? 'Из магазина' : 'Свои');
}

/** The user's wallpapers from the shop, by their values in the settings. */
const bought = (): Record<string, string> =>
  Object.fromEntries(Object.entries(ls.get<Record<string, string> | null>('shop_names') ?? {}).map(([key, name]) => [`shop:${key}`, name]));

/**
 * Built-in tiles take their name from the table, while bought ones must pass it in. The star is
 * left out for users who have Premium.
 */
const tile = (key: string, name = WALLPAPER_NAMES[key]): Html => html`
  <button type="button" class="set-tile" role="radio" data-value="${key}" aria-checked="${key === settings.wallpaper}">
    <span class="set-wall"><i style="${wallpaperCss(key)}"></i></span><span class="name">${name}</span>
    ${isAnimWallpaper(key) && !state.me?.premium && html`<i class="star" title="Premium">⭐</i>`}
  </button>`;

async function ownPicture(): Promise<void> {
  const [file] = await pickFiles('image/*');
  if (!file) return;
  // The picture is shrunk first because its whole content is stored in the setting, and it may
  // still turn out too large to save.
  const wallpaper = `custom:${await dataAddress(await shrinkPicture(file, 1280, 0.8))}`;
  toast(saveIfFits({ wallpaper }) ? 'Обои установлены' : 'Файл слишком большой');
}

/** Chooses the wallpaper for all chats that have none of their own. */
export function openWallpapers(): void {
  const own = Object.entries(bought());
  const { el, signal } = page({
    title: 'Обои чатов',
    body: html`
      <div class="page-body" role="radiogroup" aria-label="Обои чатов">
        <h2 class="section set-first">Выберите обои</h2>
        <div class="set-tiles">${Object.keys(WALLPAPERS).map((key) => tile(key))}</div>
        <button type="button" class="btn wide set-gallery">${icon('image', 20)}Выбрать из галереи</button>
        ${!!own.length && html`<h2 class="section">Из магазина</h2><div class="set-tiles">${own.map(([key, name]) => tile(key, name))}</div>`}
        <h2 class="section">Живые обои<span>⭐ Premium</span></h2>
        <div class="set-tiles">${Object.keys(ANIM_WALLPAPERS).map((key) => tile(key))}</div>
      </div>`,
  });
  const group = choices($('.page-body', el)!, (key) => {
    if (!isAnimWallpaper(key) || state.me?.premium) return saveSettings({ wallpaper: key });
    // Nothing was saved, so the mark goes back from the refused tile to the wallpaper still in
    // use.
    group.choose(settings.wallpaper);
    void offerPremium('Живые обои — Premium', 'Анимированные обои доступны с Premium.', 'Premium');
  });
  const gallery = $('.set-gallery', el)!;
  gallery.onclick = async () => {
    await busy(null, ownPicture);
    // The page may have been closed during the picking. If it is open, the mark follows the
    // setting, whether or not a picture was saved.
    if (!signal.aborted) group.choose(settings.wallpaper);
  };
}

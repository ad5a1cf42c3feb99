/*
 * Draws the appearance settings and saves each change at once. content builds the page from
 * `settings`, and chatSettingsPage binds the theme and accent groups to it. Data flows both ways:
 * a choice goes through take into the settings, and the callback given to subPage brings settings
 * changed elsewhere back into the groups through follow. A custom theme takes precedence over both
 * groups, so while one is set neither has a selected choice, and choosing in either removes it.
 */
import { sliderRow } from '#components/looks';
import { offerPremium } from '#components/offerpremium';
import { subPage, toggle } from '#components/subpage';
import { hasNative } from '#core/platform';
import { type Settings, saveSettings, settings } from '#core/settings';
import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { type Choices, choices, segmented } from '#kit/choices';
import { $, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { ACCENTS, PREMIUM_ACCENTS } from '#kit/theme';
import { wallpaperCss } from '#media/wallpapers';
import { lead, leads, listOf } from './leads';
import { wallpaperName } from './wallpapers';
import './settings.css';

/**
 * The values are stored as settings.theme, so they must stay within what that setting allows.
 */
const MODES = [
  { value: 'dark', label: html`${icon('moon')}Тёмная` },
  { value: 'light', label: html`${icon('sun')}Светлая` },
  { value: 'auto', label: html`${icon('sparkles')}Системная` },
];

/**
 * A swatch shows only colours, so these names are its label for screen readers. The keys have to
 * match those of ACCENTS; an accent missing here would be labelled 'undefined'.
 */
const ACCENT_NAMES: Record<string, string> = {
  vantiro: 'Vantiro',
  blue: 'Синий',
  indigo: 'Индиго',
  purple: 'Фиолетовый',
  pink: 'Розовый',
  red: 'Красный',
  orange: 'Оранжевый',
  green: 'Зелёный',
  teal: 'Бирюзовый',
  gold: 'Золото',
  aurora: 'Аврора',
  sunset: 'Закат',
  night: 'Ночь',
};

/** The selected choice among the standard looks. A custom theme overrides them, so none is selected then. */
const marked = (usual: string): string => (settings.customTheme ? '' : usual);

/**
 * Each accent is a pair of colours, passed to the styles as --c and --c2. The star marks accents
 * that need Premium, but the button stays enabled: the choice is refused later, in
 * chatSettingsPage.
 */
const swatch = ([key, [from, to]]: [string, [string, string]]): Html => html`
  <button type="button" role="radio" data-value="${key}" aria-checked="${key === marked(settings.accent)}" aria-label="${ACCENT_NAMES[key]}" style="--c:${from};--c2:${to}">
    ${PREMIUM_ACCENTS.includes(key) && html`<i>⭐</i>`}
  </button>`;

/** Two sample messages that show each change at once. */
const sample = (): Html => html`
  <div class="set-live" aria-hidden="true">
    <div class="wall" style="${wallpaperCss(settings.wallpaper)}"></div>
    <div class="msg first last">${avatar({ name: 'Марина Соколова', color: 6 }, 36)}<div class="col"><div class="bubble tail"><div class="m-text">Едем в субботу на озеро?<span class="meta">12:40</span></div></div></div></div>
    <div class="msg out first last"><div class="col"><div class="bubble tail"><div class="m-text">Да! Беру чай и гитару 🔥<span class="meta">12:41${icon('checks', 16)}</span></div></div></div></div>
  </div>`;

/**
 * The two groups with data-keep are the ones that chatSettingsPage binds once, and follow updates
 * their marks in place. The row for the app icon appears only where the native side offers
 * setAppIcon, which its page depends on.
 */
function content(): Html {
  const theme = settings.customTheme;
  // Undefined without a loaded user and 0 for an empty list; both lead to the text for no folders.
  const folders = state.me?.folders?.length;
  return html`
    ${sample()}
    <h2 class="section">Тема</h2>
    <div class="set-modes" data-keep>${segmented('Тема', MODES, marked(settings.theme))}</div>
    <h2 class="section">Цвет акцента</h2>
    <div class="list set-swatches" role="radiogroup" aria-label="Цвет акцента" data-keep>${Object.entries(ACCENTS).map(swatch)}</div>
    <div class="set-after"></div>
    ${listOf(
      lead('wallpaper', 'Обои чатов', { icon: 'wallpaper', tint: 'cyan', sub: wallpaperName() }),
      lead('apptheme', 'Темы оформления', {
        icon: 'palette',
        tint: 'pink',
        sub: theme ? `Своя: ${theme.name || 'тема'}` : 'Создавайте, публикуйте, делитесь',
      }),
      lead('themebuilder', 'Конструктор темы', { icon: 'brush', tint: 'violet', sub: 'Акцент, градиентные обои, форма сообщений' }),
      hasNative('setAppIcon') && lead('appicon', 'Иконка приложения', { icon: 'apps', tint: 'orange', sub: 'Premium' }),
    )}
    <h2 class="section">Текст и анимации</h2>
    <div class="list">
      ${sliderRow('fontSize', 'Размер текста', settings.fontSize, { min: 13, max: 21 })}
      ${toggle('animations', 'Анимации', { icon: 'sparkles', tint: 'orange', sub: 'Плавные переходы и эффекты' })}
      ${toggle('liteMode', 'Экономия заряда', {
        icon: 'bolt',
        tint: 'green',
        sub: 'Без размытия и фоновых эффектов — меньше нагрев и лаги',
      })}
      ${toggle('enterSend', 'Отправка по Enter', { icon: 'keyboard', tint: 'grey' })}
    </div>
    <h2 class="section">Чаты</h2>
    ${listOf(
      lead('import', 'Импорт из Telegram и WhatsApp', { icon: 'import', tint: 'blue', sub: 'Перенести историю переписки' }),
      lead('folders', 'Папки с чатами', { icon: 'folder', tint: 'cyan', sub: folders ? `${folders} шт.` : 'Нет папок' }),
      lead('stickers', 'Стикеры', { icon: 'sticker', tint: 'orange', sub: 'Свои наборы стикеров' }),
      lead('storage', 'Память', { icon: 'data', tint: 'violet', sub: 'Кэш медиа и сообщений' }),
    )}`;
}

/** The setting may have been changed on another page or in another tab. */
const follow = (group: Choices | undefined, usual: string): void => {
  // The group is undefined until chatSettingsPage has bound it. A group without a selection counts
  // as '', which equals what marked gives under a custom theme, so choose is called only when the
  // mark really differs.
  if (group && (group.value ?? '') !== marked(usual)) group.choose(marked(usual));
};

/** The page with the appearance of conversations on this device. */
export function chatSettingsPage(): void {
  // Declared before subPage because its callback refers to them, but they can be filled only
  // afterwards, from the body that it returns.
  let modes: Choices | undefined;
  let accents: Choices | undefined;
  const { body, signal } = subPage('Настройка чатов', content, leads, () => {
    follow(modes, settings.theme);
    follow(accents, settings.accent);
  });
  // A custom theme would hide the new choice, so it is switched off.
  const take = (look: Partial<Settings>) => saveSettings({ ...look, customTheme: null });
  // The group hands over a plain string; the cast relies on MODES holding only valid themes.
  modes = choices($('.set-modes > .segmented', body)!, (theme) => take({ theme: theme as Settings['theme'] }));
  accents = choices($('.set-swatches', body)!, (accent) => {
    // Standard accents are open to everyone. For a Premium accent without a subscription nothing
    // is saved, so the mark, which has already moved, is put back to the saved accent, or to none
    // under a custom theme, before the offer opens.
    if (!PREMIUM_ACCENTS.includes(accent) || state.me?.premium) return take({ accent });
    accents?.choose(marked(settings.accent));
    void offerPremium('Цвет для Premium', 'Этот цвет доступен подписчикам Vantiro Premium.');
  });
  // Input events bubble, so the listener can sit on the body instead of the slider itself. They
  // fire while the slider is being dragged, which saves the size at each step, and the value is a
  // string until Number converts it. The signal removes the listener together with the page.
  body.addEventListener('input', ({ target }) => saveSettings({ fontSize: Number((target as HTMLInputElement).value) }), { signal });
}

/*
 * Lets the user put together a simple look from an accent, a message radius and a gradient
 * wallpaper, with a live sample on top. Accent and radius go through `take`, which saves them at
 * once and redraws the sample. Gradient changes only alter local values and the sample until the
 * button saves them. When a custom theme is on, the sample lays the choices made on this page over
 * it, although the saved theme itself isn't changed by them. A reset drops the theme and brings
 * everything back to the defaults.
 */
import { quoted } from '#common/format';
import { followSliders, sliderRow } from '#components/looks';
import { type Settings, saveSettings, settings } from '#core/settings';
import { onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { choices } from '#kit/choices';
import { $, colour, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { type Look, look } from '#kit/theme';
import { themeLook } from '#kit/themelook';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { wallpaperCss } from '#media/wallpapers';
import { wearing } from './mock';
import './themes.css';

/**
 * The keys are saved as `customAccent`, and the names serve as labels for screen readers.
 */
const ACCENTS = {
  '#007aff': 'Синий',
  '#5856d6': 'Индиго',
  '#af52de': 'Фиолетовый',
  '#ff2d55': 'Розовый',
  '#ff3b30': 'Красный',
  '#ff9500': 'Оранжевый',
  '#ffcc00': 'Жёлтый',
  '#34c759': 'Зелёный',
  '#00c7be': 'Мятный',
  '#30b0c7': 'Бирюзовый',
  '#8e8e93': 'Серый',
  '#1c1c1e': 'Чёрный',
};

/** The default settings. */
const USUAL = {
  accent: 'vantiro',
  customAccent: undefined,
  bubbleRadius: 18,
  wallpaper: 'vantiro',
  customTheme: null,
} satisfies Partial<Settings>;

/**
 * The accent counts only while none is saved. The gradient starts from these values each time the
 * page opens, whatever wallpaper is set.
 */
const START = { accent: '#7c5cff', from: '#5e5ce6', to: '#ff2d92', angle: 160 };

/** The look of the application with the chosen changes. A custom theme would hide them, so they are applied to it here. */
function lookWith(chosen: Partial<Settings>): Look {
  const usual = look({ ...settings, ...chosen }, matchMedia('(prefers-color-scheme: light)').matches);
  const { customTheme, contrast } = settings;
  // Without a theme that has a valid accent, the ordinary look already shows the choices.
  if (!colour(customTheme?.accent)) return usual;
  const { customAccent: accent, bubbleRadius: radius } = chosen;
  // Only what was chosen replaces a field of the theme: after `{ bubbleRadius: 12 }` the theme
  // keeps its accent and gets radius 12. A new accent also clears `accent2`, since the theme's
  // second colour belongs to the old accent.
  return themeLook({ ...customTheme, ...(accent && { accent, accent2: undefined }), ...(radius && { radius }) }, contrast);
}

const sample = (worn: Look, wallpaper: string): Html => html`
  <div class="th-sample" ${wearing(worn)}>
    <div class="wall" style="${wallpaperCss(wallpaper)}"></div>
    <div class="msg first last">${avatar({ name: 'Соня Лисицына', color: 2 }, 36)}<div class="col"><div class="bubble tail"><div class="m-text">Привет! Как тебе новая тема? ✨</div></div></div></div>
    <div class="msg out first last"><div class="col"><div class="bubble tail"><div class="m-text">Огонь 🔥 Сам собрал!</div></div></div></div>
  </div>`;

const swatch = ([value, name]: [string, string]): Html => {
  // `customAccent` alone isn't enough: it can hold a colour while `accent` names something else.
  const chosen = settings.accent === 'custom' && settings.customAccent === value;
  return html`<button type="button" role="radio" data-value="${value}" aria-checked="${chosen}" aria-label="${name}" style="--c:${value};--c2:${value}"></button>`;
};

const colourField = (name: string, label: string, value: string): Html => html`
  <label class="item"><span class="grow">${label}</span><span class="th-colour" style="--c:${value}"><input type="color" name="${name}" value="${value}"></span></label>`;

/** The simple editor for an own look. Changes apply at once, except for the gradient, which has a button. */
export function themeBuilder(): void {
  const accent = settings.customAccent || START.accent;
  const radius = settings.bubbleRadius ?? USUAL.bubbleRadius;
  // Starts empty and not from the saved settings, so that a custom theme is shown unchanged until
  // the user chooses something.
  let chosen: Partial<Settings> = {};
  // A local copy, so that the sample can show a gradient that isn't saved.
  let { wallpaper } = settings;
  const gradient = { from: START.from, to: START.to, angle: START.angle };
  const theme = settings.customTheme;

  const { el } = page({
    title: 'Конструктор темы',
    body: html`
      <div class="page-body">
        <div class="set-live th-builder" aria-hidden="true"></div>
        <h2 class="section">Цвет акцента</h2>
        <div class="list set-swatches" role="radiogroup" aria-label="Цвет акцента">
          ${Object.entries(ACCENTS).map(swatch)}
          <label class="th-any" title="Другой цвет">${icon('plus', 20)}<input type="color" name="accent" value="${accent}" aria-label="Другой цвет"></label>
        </div>
        ${theme && html`<p class="note">Сейчас включена тема ${quoted(theme.name)}: её акцент и форма сообщений важнее выбранных здесь.</p>`}
        <h2 class="section">Градиентные обои</h2>
        <div class="list">
          ${colourField('from', 'Цвет 1', gradient.from)}${colourField('to', 'Цвет 2', gradient.to)}
          ${sliderRow('angle', 'Угол', gradient.angle, { min: 0, max: 360, step: 5, unit: '°' })}
        </div>
        <button type="button" class="btn wide th-after" data-act="hang">${icon('wallpaper', 20)}Поставить как обои</button>
        <h2 class="section">Форма сообщений</h2>
        <div class="list">${sliderRow('radius', 'Скругление', radius, { min: 6, max: 26 })}</div>
        <button type="button" class="btn wide th-after" data-act="reset">${icon('refresh', 20)}Сбросить к стандартной теме</button>
      </div>`,
  });
  const draw = () => fill($('.th-builder', el)!, sample(lookWith(chosen), wallpaper));
  // `chosen` gathers the changes: an accent picked after a radius must not make the sample forget
  // the radius.
  const take = (changes: Partial<Settings>) => {
    chosen = { ...chosen, ...changes };
    saveSettings(changes);
    draw();
  };
  const takeAccent = (value: string) => {
    take({ accent: 'custom', customAccent: value });
    haptic(6);
  };

  followSliders(el);
  const swatches = choices($('.set-swatches', el)!, takeAccent);
  const slider = $<HTMLInputElement>('[name="radius"]', el)!;
  el.addEventListener('input', ({ target }) => {
    const input = target as HTMLInputElement;
    const { name, value } = input;
    if (name === 'accent') {
      // The free picker and the swatches set the same accent, so the mark among the swatches has
      // to follow the picker.
      swatches.choose(value);
      return takeAccent(value);
    }
    // Accent and radius return early. What gets past them belongs to the gradient, and the last
    // branch relies on only 'from' and 'to' being left.
    if (name === 'radius') return take({ bubbleRadius: input.valueAsNumber });
    if (name === 'angle') gradient.angle = input.valueAsNumber;
    else {
      gradient[name as 'from' | 'to'] = value;
      input.parentElement!.style.setProperty('--c', value);
    }
    // Turning the angle to 90 at first gives `grad:#5e5ce6,#ff2d92,90`. This only reaches the
    // sample.
    wallpaper = `grad:${gradient.from},${gradient.to},${gradient.angle}`;
    draw();
  });
  onActs(el, {
    hang() {
      // Built from `gradient` and not from `wallpaper`, which still holds the saved wallpaper if
      // no field was touched.
      saveSettings({ wallpaper: `grad:${gradient.from},${gradient.to},${gradient.angle}` });
      toast('Обои установлены');
    },
    reset() {
      // Comes first, because it also removes the custom theme: until then `lookWith` would lay the
      // choices over it.
      saveSettings(USUAL);
      chosen = {};
      ({ wallpaper } = USUAL);
      swatches.choose('');
      $('.note', el)?.remove();
      slider.valueAsNumber = USUAL.bubbleRadius;
      // Setting the value from code fires no event. This one must bubble to the listener on `el`,
      // which passes 18 to `take` and so redraws the sample. `chosen` and `wallpaper` have to be
      // reset before it.
      slider.dispatchEvent(new Event('input', { bubbles: true }));
      toast('Стандартная тема');
    },
  });
  draw();
}

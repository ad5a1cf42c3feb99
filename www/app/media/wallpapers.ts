/*
 * Turns the name of a wallpaper into the text of a style attribute. `wallpaperCss` tries the
 * animated table first, then names that carry their own data after a colon, then the still
 * backgrounds, and ends at `vantiro`. `isWallpaper` uses the same parts to decide whether a name
 * is acceptable, but it also accepts shop names that this device can't draw. Tables are checked
 * for own keys before they are read, because a name such as `constructor` would otherwise find an
 * inherited member.
 */
import { mediaUrl } from '#core/address';
import { ls } from '#core/ls';
import { colour } from '#kit/html';
import { LOGO_PATH } from '#kit/logo';
import './wallpapers.css';

/**
 * `--accent-rgb` must hold bare channels with commas, since the opacity is added as the fourth:
 * `accent(0.28)` gives `rgba(var(--accent-rgb),0.28)`. The variable is resolved where the style is
 * applied, so the wallpaper follows the accent there.
 */
const accent = (opacity: number): string => `rgba(var(--accent-rgb),${opacity})`;

/** Faint line drawings on a tile. */
const DOODLE = `url("data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="160" height="160" fill="none" stroke="rgba(150,140,200,.13)" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"><path transform="translate(12 12) scale(.36)" vector-effect="non-scaling-stroke" d="${LOGO_PATH}"/><path d="M112 14Q114 26 126 28 114 30 112 42 110 30 98 28 110 26 112 14ZM40 122C28 112 28 100 36 100 39 100 40 103 40 105 40 103 41 100 44 100 52 100 52 112 40 122ZM104 98Q112 106 120 98M74 66l10 10M84 66l-10 10M66 136q6-8 12 0t12 0M140 66v12M134 72h12"/><circle cx="112" cy="94" r="18"/><circle cx="106" cy="89" r="1"/><circle cx="118" cy="89" r="1"/><circle cx="62" cy="24" r="2"/><circle cx="144" cy="134" r="2"/></svg>`,
)}")`;

/** Still backgrounds, by key. */
export const WALLPAPERS: Readonly<Record<string, string>> = {
  vantiro: 'var(--vq-wall)',
  aurora: `radial-gradient(1200px 600px at 10% -10%, ${accent(0.28)}, transparent 60%), radial-gradient(900px 500px at 110% 110%, rgba(192,76,255,.22), transparent 60%), var(--bg)`,
  doodle: `${DOODLE}, radial-gradient(900px 600px at 0 0, ${accent(0.18)}, transparent 60%), var(--bg)`,
  ocean: 'linear-gradient(160deg, #0f2a4a, #0b1a33 45%, #081226)',
  sunset: 'linear-gradient(165deg, #3b1d4a, #6b2a4f 45%, #c2544a)',
  forest: 'linear-gradient(160deg, #0f2f26, #133b2e 50%, #0b2019)',
  lavender: 'linear-gradient(160deg, #e9e3ff, #f7e8ff 50%, #dfe8ff)',
  peach: 'linear-gradient(160deg, #ffe9dc, #ffd9e4 50%, #fff3d6)',
  night: 'radial-gradient(circle at 20% 20%, #1c1b3a, #07070d 70%)',
  none: 'var(--chat-bg, var(--bg2))',
};

/**
 * Still wallpapers are stored as a `background` value alone. Moving ones also need sizes and an
 * animation, so they keep whole declarations.
 */
interface Moving {
  /** The name in the picker. */
  n: string;
  /** The complete style attribute. */
  css: string;
}

/**
 * `sizes` is matched to the layers of `background` by position, so both lists must keep the same
 * order. The size has to follow `background`, because that shorthand resets it. A plain colour as
 * the last layer, as in `anim_lava`, needs no size.
 */
const moving = (n: string, background: string, sizes: string, motion: string): Moving => ({
  n,
  css: `background: ${background}; background-size: ${sizes}; animation: ${motion} infinite`,
});

/**
 * The tint fades out at 70% of the ellipse, so the layers listed after it show through.
 */
const glow = (size: string, at: string, tint: string): string => `radial-gradient(${size} at ${at}, ${tint}, transparent 70%)`;
/**
 * Draws one dot in the middle of each tile, with a soft edge from 1.2 to 1.6 pixels. The spacing
 * comes from the layer's size: `90px 90px` repeats the dot every 90 pixels.
 */
const dots = (tint: string): string => `radial-gradient(circle, ${tint} 1.2px, transparent 1.6px)`;

/** Animated backgrounds, by key. */
export const ANIM_WALLPAPERS: Readonly<Record<string, Moving>> = {
  anim_aurora: moving(
    'Северное сияние',
    'linear-gradient(-45deg, #120c2e, #3b1d8f, #0e5e6f, #6a1b6f, #120c2e)',
    '400% 400%',
    'wpShift 24s ease',
  ),
  anim_sunset: moving(
    'Живой закат',
    'linear-gradient(-45deg, #2b0f3a, #8a2b5a, #ff6a00, #ffb347, #6b2a4f)',
    '400% 400%',
    'wpShift 20s ease',
  ),
  anim_ocean: moving(
    'Глубина',
    `${glow('60% 40%', '30% 30%', 'rgba(60,170,255,.35)')}, ${glow('50% 35%', '70% 70%', 'rgba(0,220,200,.28)')}, linear-gradient(#04213b, #020b18)`,
    '200% 200%, 200% 200%, 100% 100%',
    'wpDrift 18s ease-in-out alternate',
  ),
  anim_stars: moving(
    'Звёздное небо',
    `${dots('rgba(255,255,255,.85)')}, ${dots('rgba(180,200,255,.6)')}, ${dots('rgba(255,210,150,.5)')}, radial-gradient(at 30% 20%, #1d1b44, #05050c 75%)`,
    '90px 90px, 140px 140px, 210px 210px, 100% 100%',
    'wpStars 60s linear',
  ),
  anim_snow: moving(
    'Снегопад',
    `${dots('rgba(255,255,255,.9)')}, ${dots('rgba(255,255,255,.55)')}, linear-gradient(#1c2b45, #0d1626)`,
    '70px 70px, 110px 110px, 100% 100%',
    'wpSnow 14s linear',
  ),
  anim_neon: moving(
    'Неон',
    'linear-gradient(90deg, rgba(255,45,149,.18) 1px, transparent 0), linear-gradient(rgba(0,229,255,.16) 1px, transparent 0), radial-gradient(at 50% 120%, #4b0d63, #0b0618 70%)',
    '48px 48px, 48px 48px, 100% 100%',
    'wpGrid 6s linear',
  ),
  anim_lava: moving(
    'Лава',
    `${glow('35% 30%', '20% 30%', 'rgba(255,90,30,.75)')}, ${glow('30% 28%', '80% 60%', 'rgba(255,40,90,.65)')}, ${glow('28% 24%', '50% 90%', 'rgba(255,170,0,.6)')}, #1a0508`,
    '180% 180%, 160% 160%, 200% 200%',
    'wpDrift 14s ease-in-out alternate',
  ),
  anim_bubbles: moving(
    'Пузыри',
    `${glow('18% 14%', '20% 80%', accent(0.35))}, ${glow('14% 12%', '75% 30%', 'rgba(124,92,255,.35)')}, ${glow('10% 9%', '45% 50%', 'rgba(0,200,255,.3)')}, var(--bg)`,
    '140% 140%, 170% 170%, 200% 200%',
    'wpDrift 12s ease-in-out alternate',
  ),
};

/**
 * A still wallpaper needs an entry here as well as in `WALLPAPERS`, or `isWallpaper` refuses it
 * although `wallpaperCss` could draw it. Animated ones bring their names along from
 * `ANIM_WALLPAPERS`.
 */
export const WALLPAPER_NAMES: Readonly<Record<string, string>> = {
  vantiro: 'Vantiro',
  aurora: 'Аврора',
  doodle: 'Узор',
  ocean: 'Океан',
  sunset: 'Закат',
  forest: 'Лес',
  lavender: 'Лаванда',
  peach: 'Персик',
  night: 'Ночь',
  none: 'Без обоев',
  ...Object.fromEntries(Object.entries(ANIM_WALLPAPERS).map(([key, { n }]) => [key, n])),
};

export const isAnimWallpaper = (key: string): boolean => Object.hasOwn(ANIM_WALLPAPERS, key);

/** An address as a CSS string. */
const quoted = (address: string): string => `"${address.replace(/["\\\n\r\f]/g, (sign) => `\\${sign.charCodeAt(0).toString(16)} `)}"`;

/** Wallpapers that contain their look: `custom:` and an address, `grad:` and colours, `shop:` and an item. */
const CARRIED: Record<string, (rest: string) => string | false | null | undefined> = {
  // The name may come from a stranger. A picture from another server would tell them who sees it.
  custom: (address) => /^(data:image\/|\/[^/\\])/i.test(address) && `var(--bg) url(${quoted(mediaUrl(address))}) center / cover`,
  // Both colours must pass `colour` before their text enters the style. They can't contain commas
  // themselves, because the commas separate the parts; anything after the third part is ignored.
  grad(rest) {
    const [from, to, turn] = rest.split(',');
    // A missing third part gives NaN, which the next line turns into 0 degrees, as it does with
    // `Infinity`.
    const angle = Number(turn);
    return colour(from) && colour(to) && `linear-gradient(${Number.isFinite(angle) ? angle : 0}deg, ${from}, ${to})`;
  },
  shop(key) {
    const owned = ls.get<Record<string, string> | null>('shop_bgs');
    const background = owned && Object.hasOwn(owned, key) ? owned[key] : '';
    // The stored text has to parse as one complete `background` value. `red; position: fixed`
    // doesn't, so it can't bring a second declaration into the style.
    return CSS.supports('background', background) ? background : null;
  },
};

/**
 * Gives the `background` value of a name with a known prefix, and something falsy for all others,
 * so callers test only for truth. The name is cut at its first colon and later ones stay in the
 * rest: `custom:data:image/png,x` hands `data:image/png,x` to `custom`. Without a colon, `kind`
 * equals the whole name, which is why a bare `custom` is refused.
 */
function carried(name: string): string | false | null | undefined {
  const [kind] = name.split(':', 1);
  return Object.hasOwn(CARRIED, kind) && kind !== name && CARRIED[kind](name.slice(kind.length + 1));
}

/** Whether the wallpaper exists. The look of shop items is known only on the owner's device, so all their names pass. */
export const isWallpaper = (name: unknown): name is string =>
  typeof name === 'string' && (name.startsWith('shop:') || Object.hasOwn(WALLPAPER_NAMES, name) || !!carried(name));

/** The style attribute of a background. Names come from other people's chats and themes; unknown ones give the default. */
export function wallpaperCss(name?: string | null): string {
  const key = name ?? '';
  // This has to come first, because the animated entry already is a full style and must not get
  // another `background:` in front.
  if (isAnimWallpaper(key)) return ANIM_WALLPAPERS[key].css;
  // A refused name such as `shop:sly` isn't a key of `WALLPAPERS` either, so it ends at `vantiro`
  // like an unknown one.
  return `background: ${carried(key) || WALLPAPERS[Object.hasOwn(WALLPAPERS, key) ? key : 'vantiro']}`;
}

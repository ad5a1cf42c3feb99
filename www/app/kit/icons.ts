/*
 * Turns an icon's name into inline SVG markup. A name from `LATER` gives a `use` that points to a
 * path by its id, and starts `loadIcons`, which puts those paths into the page. Other names get
 * their path at once, or that of `info` if they are unknown.
 */
import { esc, type Html, trusted } from './html';
import { ICONS, LATER, type LaterIcon } from './iconset';

export type IconName = keyof typeof ICONS | LaterIcon | 'verified';

/** Lets names through that come as data. Names written in the code are checked by the compiler. */
type Name<N extends string> = N & (string extends N ? unknown : IconName);

const later: ReadonlySet<string> = new Set(LATER);

const VERIFIED =
  '<path fill="#2a9df4" d="M23,12L20.56,9.22L20.9,5.54L17.29,4.72L15.4,1.54L12,3L8.6,1.54L6.71,4.72L3.1,5.53L3.44,9.21L1,12L3.44,14.78L3.1,18.47L6.71,19.29L8.6,22.47L12,21L15.4,22.46L17.29,19.28L20.9,18.46L20.56,14.78L23,12Z"/><path fill="none" stroke="#fff" stroke-width="2.2" stroke-linecap="round" stroke-linejoin="round" d="m8.3 12.3 2.5 2.5 5-5.2"/>';

export function icon<N extends string>(name: Name<N>, size = 24, cls = ''): Html {
  if (name === 'verified') return svg(`ic ic-verified ${cls}`, '', size, VERIFIED);
  const mark = ` data-i="${esc(name)}"`;
  // The name goes into `href` unescaped, which holds because it is one of `LATER`.
  if (later.has(name)) {
    void loadIcons();
    return svg(`ic ${cls}`, mark, size, `<use href="#icon-${name}"/>`);
  }
  // Own properties only, so that a name like `toString` doesn't fetch an inherited function.
  const path = Object.hasOwn(ICONS, name) ? ICONS[name as keyof typeof ICONS] : ICONS.info;
  return svg(`ic ${cls}`, mark, size, `<path d="${path}"/>`);
}

const svg = (cls: string, mark: string, size: number, drawing: string): Html =>
  trusted(
    `<svg class="${esc(cls.trim())}"${mark} width="${size}" height="${size}" viewBox="0 0 24 24" aria-hidden="true">${drawing}</svg>`,
  );

let loading: Promise<void> | null = null;

/** Loads the rest of the icons. Those that are drawn already appear then. */
export function loadIcons(): Promise<void> {
  // Calls during and after loading share one promise, so the ids are inserted once.
  loading ??= import('./iconset-more').then(
    ({ MORE_ICONS }) => {
      const paths = Object.entries(MORE_ICONS).map(([name, path]) => `<path id="icon-${name}" d="${path}"/>`);
      document.body.insertAdjacentHTML('beforeend', `<svg width="0" height="0" hidden><defs>${paths.join('')}</defs></svg>`);
    },
    () => {
      // A failed import isn't thrown on; the next call tries again.
      loading = null;
    },
  );
  return loading;
}

/*
 * Draws the logo as inline SVG: a dark rounded tile, a glow, faint streaks, the mark over its own
 * blurred copy, and a border. The caller chooses only the size, and a counter keeps the ids of the
 * copies apart.
 */
import { type Html, trusted } from './html';

/** In a box of 100 × 100. */
export const LOGO_PATH =
  'M3 18Q0 10 9 10H23Q30 10 33 17L62 82Q56 94 49 94Q41 94 37 86ZM97 10Q98 20 93 31L71.5 76Q69 80 67 76L54.5 48Q66 10 97 10Z';

/**
 * Only grows, so an id isn't used again: the first call gives `logo1a` to `logo1f`, the second
 * `logo2a` to `logo2f`.
 */
let drawn = 0;

export function logoSvg(size = 40): Html {
  // Each copy on the page needs its own gradient ids.
  const id = `logo${++drawn}`;
  // Scaled by 5.6, the box of 100 becomes 560 wide: y from 10 to 94 lands on 286 to about 756 of
  // 1024.
  const mark = `transform="translate(226 230) scale(5.6)" d="${LOGO_PATH}"`;
  // Shared by both fills and the clip, so the streaks end at the same round corners.
  const tile = 'width="1024" height="1024" rx="230"';
  return trusted(`<svg class="logo" width="${size}" height="${size}" viewBox="0 0 1024 1024" aria-hidden="true"><defs>
    <linearGradient id="${id}a" x2="1" y2="1"><stop stop-color="#1d1d22"/><stop offset="1" stop-color="#060607"/></linearGradient>
    <radialGradient id="${id}b" cy=".62"><stop stop-color="#ff6a00" stop-opacity=".42"/><stop offset="1" stop-color="#ff6a00" stop-opacity="0"/></radialGradient>
    <linearGradient id="${id}c" x2="0" y2="1"><stop stop-color="#ffc27a"/><stop offset=".35" stop-color="#ff8a1f"/><stop offset=".75" stop-color="#ff5a00"/><stop offset="1" stop-color="#d93d00"/></linearGradient>
    <linearGradient id="${id}d"><stop stop-color="#fff" stop-opacity="0"/><stop offset=".5" stop-color="#fff" stop-opacity=".05"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></linearGradient>
    <clipPath id="${id}e"><rect ${tile}/></clipPath>
    <filter id="${id}f" x="-30%" y="-30%" width="160%" height="160%"><feGaussianBlur stdDeviation="5"/></filter></defs>
    <rect ${tile} fill="url(#${id}a)"/><rect ${tile} fill="url(#${id}b)"/>
    <g clip-path="url(#${id}e)"><g transform="rotate(-38 512 512)" fill="url(#${id}d)"><path d="M-200 130H1224V190H-200ZM-200 370H1224V400H-200ZM-200 620H1224V690H-200ZM-200 850H1224V880H-200Z"/></g></g>
    <path ${mark} fill="#ff6a00" opacity=".55" filter="url(#${id}f)"/><path ${mark} fill="url(#${id}c)"/>
    <rect x="6" y="6" width="1012" height="1012" rx="224" fill="none" stroke="#ff6a00" stroke-opacity=".35" stroke-width="6"/></svg>`);
}

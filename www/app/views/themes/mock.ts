import type { ThemeData } from '#common/records/themes';
import { type Html, html } from '#kit/html';
import type { Look } from '#kit/theme';
import { themeLook } from '#kit/themelook';
import { isWallpaper, wallpaperCss } from '#media/wallpapers';
import './themes.css';

/** The attributes that give an element and its content another look than the application's. */
export const wearing = ({ theme, vars }: Look): Html =>
  html`data-theme="${theme}" style="${Object.entries(vars)
    .map(([name, value]) => `${name}:${value}`)
    .join(';')}"`;

const WORDS = ['Привет! Как тебе тема? ✨', 'Огонь! Сам собрал 🔥', 'Делись ссылкой!'];

/** A small conversation in the colours of a theme. Only the `large` one has texts. */
export function mock(data: ThemeData, large = false): Html {
  const [first, own, last] = large ? WORDS : [];
  return html`
    <span class="th-mock${large && ' large'}" ${wearing(themeLook(data))} aria-hidden="true">
      <span class="bar"><i></i></span>
      <span class="talk">
        ${isWallpaper(data.wallpaper) && html`<i style="${wallpaperCss(data.wallpaper)}"></i>`}
        <b>${first}</b><b class="out">${own}</b><b>${last}</b>
      </span>
      <span class="foot"></span>
    </span>`;
}

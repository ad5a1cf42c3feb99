import type { ThemeData } from '#common/records/themes';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import { isHarmless } from '../uploads/telling';

/** Checks the content of a theme, since others will use it. */

const NEEDED = ['accent', 'bg', 'text'] as const;
const MORE = ['accent2', 'bg2', 'card', 'elev', 'text2', 'bubble_in', 'bubble_in_text', 'bubble_out_text'] as const;

const COLOUR = '#[\\da-f]{6}';
/** A built-in wallpaper, a gradient, one from the shop, or a picture that is uploaded or part of the theme. */
const WALLPAPER = new RegExp(`^([a-z_]+|grad:${COLOUR},${COLOUR},\\d{1,3}|shop:[\\w-]+|custom:(data:image/.+|/uploads/[\\w.-]+))$`, 'i');

export function checkLook(value: unknown): ThemeData {
  const sent = check.fields(value, 'Тема');
  const look: ThemeData = { base: check.oneOf(sent.base ?? 'dark', ['dark', 'light'], 'Основа') };
  for (const field of [...NEEDED, ...MORE]) {
    const colour = sent[field];
    if (colour === undefined && !(NEEDED as readonly string[]).includes(field)) continue;
    if (typeof colour !== 'string' || !new RegExp(`^${COLOUR}$`, 'i').test(colour)) refuse(400, 'Цвета темы: нужны вида #ff6a00');
    look[field] = colour;
  }
  if (sent.radius !== undefined) look.radius = Math.min(28, check.id(sent.radius, 'Скругление'));
  if (sent.wallpaper !== undefined) {
    look.wallpaper = check.text(sent.wallpaper, 'Обои', 500_000, 1);
    const picture = /^custom:(data:.*)$/s.exec(look.wallpaper)?.[1];
    if (!WALLPAPER.test(look.wallpaper) || (picture && !isHarmless(picture))) refuse(400, 'Такие обои нельзя приложить к теме');
  }
  return look;
}

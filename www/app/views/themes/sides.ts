import type { ThemeData } from '#common/records/themes';
import { mix } from '#kit/colours';
import { themeLook } from '#kit/themelook';

type Side = 'dark' | 'light';

const white = '#ffffff';

/** The backgrounds and text colours of the dark and light side, each with its share of the accent. */
const TINTED: Record<Side, Record<string, [colour: string, part: number]>> = {
  dark: {
    bg: ['#08080a', 0.04],
    bg2: ['#0e0e10', 0.05],
    card: ['#151518', 0.06],
    elev: ['#1e1e22', 0.08],
    text: ['#f6f5f4', 0.04],
    text2: ['#adacb1', 0.12],
    bubble_in: ['#212125', 0.06],
    bubble_in_text: ['#f6f5f4', 0.04],
    bubble_out_text: [white, 0],
  },
  light: {
    bg: [white, 0.05],
    bg2: [white, 0],
    card: [white, 0],
    elev: [white, 0.1],
    text: ['#131315', 0.08],
    text2: ['#67676e', 0.12],
    bubble_in: [white, 0],
    bubble_in_text: ['#131315', 0.08],
    bubble_out_text: [white, 0],
  },
};

/**
 * Returns a function that turns a theme dark or light. If its background belongs to the other side, backgrounds and
 * text colours are replaced, tinted with the accent. Turning back restores the old ones.
 */
export function turner(): (theme: ThemeData, side: Side) => ThemeData {
  const left: Partial<Record<Side, ThemeData>> = {};
  return (theme, side) => {
    const now = themeLook(theme).theme;
    const turned = { ...theme, base: side };
    if (now === side) return turned;
    left[now] = theme;
    const { accent } = theme;
    const tinted = Object.entries(TINTED[side]).map(([field, [colour, part]]) => [field, mix(colour, accent!, part)]);
    return {
      ...(left[side] ?? { ...turned, ...Object.fromEntries(tinted) }),
      base: side,
      accent,
      accent2: theme.accent2,
      radius: theme.radius,
    };
  };
}

/*
 * Turns one line of text for each built-in theme into theme data. A line holds the name, the base
 * and the colours without `#`, parted by single spaces. `preset` matches colours to the keys of
 * `FIELDS` by position alone, so a field that is added or moved there needs the same change in
 * each line.
 */
import type { ThemeData } from '#common/records/themes';

/** The colours of a theme, in the order of the editor. */
export const FIELDS = {
  accent: 'Акцент (кнопки, ссылки)',
  accent2: 'Второй цвет градиента',
  bg: 'Фон',
  bg2: 'Фон чатов и шапок',
  card: 'Карточки и списки',
  elev: 'Поля ввода',
  text: 'Основной текст',
  text2: 'Второстепенный текст',
  bubble_in: 'Входящие сообщения',
  bubble_in_text: 'Текст входящих',
  bubble_out_text: 'Текст исходящих',
} as const;

export type Field = keyof typeof FIELDS;

/** The colours of the built-in themes, in the order of `FIELDS`. */
const COLOURS = {
  midnight: 'Полночь dark 7c5cff c04cff 0a0a12 10101a 161622 1d1d2c f3f3f8 a0a0b8 1e1e2e f3f3f8 ffffff',
  ember: 'Угли dark ff6a00 ff9f43 0d0907 15100c 1d1612 261d17 fff4ec c2a796 231a14 fff4ec ffffff',
  ocean: 'Океан dark 2f9bff 00d4ff 06111f 0a1828 0f2135 142a42 eaf4ff 8fb0d0 12243a eaf4ff ffffff',
  forest: 'Лес dark 30d158 a8e063 07110b 0c1911 122318 182d1f eefbf1 93b59c 15281b eefbf1 ffffff',
  sakura: 'Сакура light ff2d92 ff8ac4 fff5f9 ffffff ffffff ffeef5 2a1420 8a6676 ffffff 2a1420 ffffff',
  paper: 'Бумага light 1f6feb 58a6ff f5f3ee ffffff ffffff efece5 1c1b18 6f6b62 ffffff 1c1b18 ffffff',
  mono: 'Графит dark e5e5ea 8e8e93 000000 0c0c0d 141416 1c1c1f ffffff 9a9aa0 1c1c1f ffffff 000000',
  candy: 'Конфета light 8b5cff ff6ad5 f6f2ff ffffff ffffff efe8ff 1d1533 71658f ffffff 1d1533 ffffff',
};

/**
 * The name has to be one word: a space in it would shift the base and all colours by one place.
 */
function preset(line: string): ThemeData & { name: string } {
  const [name, base, ...colours] = line.split(' ');
  // For `midnight`, index 0 gives `accent` the value `#7c5cff` and index 10 gives
  // `bubble_out_text` `#ffffff`. A colour too few would give `#undefined`.
  const data = Object.fromEntries(Object.keys(FIELDS).map((field, i) => [field, `#${colours[i]}`]));
  return { name, base: base as 'dark' | 'light', ...data };
}

/** The built-in themes by key. */
export const PRESETS = Object.fromEntries(Object.entries(COLOURS).map(([key, line]) => [key, preset(line)])) as Record<
  keyof typeof COLOURS,
  ReturnType<typeof preset>
>;

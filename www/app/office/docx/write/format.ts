/**
 * Works out the character format of text from nested HTML elements. Format is the set of
 * properties that passes from an element to its content; formatInside copies it for each step
 * inwards and leaves the one it was given unchanged. Undefined or an empty string means that an
 * element says nothing and the outer value holds, while false switches an inherited property off.
 */
export interface Format {
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  position?: 'superscript' | 'subscript';
  /** Six hexadecimal digits, like all colours here. */
  colour?: string;
  background?: string;
  /** In half points. */
  size?: number;
  font?: string;
  /** Whether spaces in a row and no-break spaces are kept. */
  keepsBlanks?: boolean;
}

export const MONOSPACED = 'Consolas';

const BY_TAG: Record<string, Format> = {
  B: { bold: true },
  STRONG: { bold: true },
  TH: { bold: true },
  I: { italic: true },
  EM: { italic: true },
  U: { underline: true },
  INS: { underline: true },
  S: { strike: true },
  STRIKE: { strike: true },
  DEL: { strike: true },
  SUP: { position: 'superscript' },
  SUB: { position: 'subscript' },
  CODE: { font: MONOSPACED },
};

/** The sizes 1 to 7 of the old `font` element, in half points. */
const OLD_SIZES = [16, 20, 24, 28, 36, 48, 72];

/** The format inside an element: that of the text around it, and what the element adds. */
export function formatInside(element: HTMLElement, around: Format): Format {
  // Later sources win: the tag, then the attributes of a font element, then the inline style. So a
  // B element with a font-weight of normal ends up with bold set to false.
  const format = { ...around, ...BY_TAG[element.tagName] };
  const add = (more: Format) => {
    for (const [name, value] of Object.entries(more)) if (value !== undefined && value !== '') Object.assign(format, { [name]: value });
  };
  if (element.tagName === 'FONT') add(fontElement(element));
  add(ownStyle(element.style));
  return format;
}

const fontElement = (element: HTMLElement): Format => ({
  colour: colorHex(element.getAttribute('color') ?? ''),
  size: OLD_SIZES[Number(element.getAttribute('size')) - 1],
  font: element.getAttribute('face') ?? '',
});

function ownStyle(style: CSSStyleDeclaration): Format {
  // Underline and strike come out as true or undefined, so an inner element can't remove a line
  // drawn by an outer one, much as in CSS.
  const lines = `${style.textDecoration} ${style.textDecorationLine}`;
  return {
    bold: style.fontWeight ? style.fontWeight === 'bold' || Number(style.fontWeight) >= 600 : undefined,
    italic: style.fontStyle ? style.fontStyle === 'italic' : undefined,
    underline: lines.includes('underline') || undefined,
    strike: lines.includes('line-through') || undefined,
    colour: colorHex(style.color),
    background: colorHex(style.backgroundColor),
    size: halfPoints(style.fontSize),
    font: firstFont(style.fontFamily),
    keepsBlanks: style.whiteSpace ? style.whiteSpace.startsWith('pre') : undefined,
  };
}

function halfPoints(size: string): number | undefined {
  const [, number, unit] = /^([\d.]+)(px|pt)$/.exec(size) ?? [];
  // A pixel is 0.75 points: 13px gives 13 × 2 × 0.75 = 19.5, rounded to 20, and 12pt gives 24.
  // Other units leave the outer size in force.
  return number ? Math.round(Number(number) * 2 * (unit === 'px' ? 0.75 : 1)) : undefined;
}

const firstFont = (families: string): string | undefined =>
  /^(inherit|initial|unset|revert|var\()/.test(families) ? undefined : families.split(',')[0]!.replace(/["']/g, '').trim();

/** The six hexadecimal digits of a colour. Undefined for transparent colours and names. */
export function colorHex(colour: string): string | undefined {
  const [, long, short] = /^#(?:([\da-f]{6})|([\da-f]{3}))$/i.exec(colour) ?? [];
  if (long) return long;
  if (short) return short.replace(/./g, '$&$&');
  const [, red, green, blue, alpha] = /^rgba?\((\d+), *(\d+), *(\d+)(?:, *([\d.]+))?\)$/.exec(colour) ?? [];
  // Without an alpha part, Number(undefined) is NaN and the colour counts as opaque.
  if (!red || Number(alpha) === 0) return undefined;
  return [red, green, blue].map((part) => Number(part).toString(16).padStart(2, '0')).join('');
}

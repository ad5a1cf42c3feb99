const ROMAN = { m: 1000, cm: 900, d: 500, cd: 400, c: 100, xc: 90, l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1 };

/** The number formats of Word, without "upper" and "lower". */
const COUNTINGS: Record<string, (number: number) => string> = {
  roman: (number) => {
    let label = '';
    for (const [sign, value] of Object.entries(ROMAN)) for (; number >= value; number -= value) label += sign;
    return label;
  },
  letter: lettersOf('abcdefghijklmnopqrstuvwxyz'),
  russian: lettersOf('абвгдежзиклмнопрстуфхцчшщэюя'),
};

/** After the last letter come aa, bb and so on. */
function lettersOf(alphabet: string): (number: number) => string {
  return (number) => alphabet[(number - 1) % alphabet.length]!.repeat(Math.ceil(number / alphabet.length));
}

/** A number as the list shows it. Very high ones stay digits. */
export function labelOf(number: number, format: string): string {
  const counting = COUNTINGS[format.toLowerCase().replace(/upper|lower/, '')];
  if (!counting || number < 1 || number > 1000) return String(number);
  return /upper/i.test(format) ? counting(number).toUpperCase() : counting(number);
}

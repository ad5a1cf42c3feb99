const number = new Intl.NumberFormat('ru-RU', { maximumFractionDigits: 10 });

/** A value as the grid shows it. */
export function disp(value: number | string | boolean): string {
  if (typeof value === 'boolean') return value ? 'ИСТИНА' : 'ЛОЖЬ';
  if (typeof value === 'string') return value;
  const text = number.format(value);
  if (text === '-0') return '0';
  return Number.isInteger(value) ? text.replace(/[\u00a0\u202f]/g, ' ') : text;
}

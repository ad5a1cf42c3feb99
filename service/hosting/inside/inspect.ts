/** A value as text for the log. */
export function inspect(value: unknown, depth = 0, above: unknown[] = []): string {
  // Quotes appear only inside other values: 'a' alone gives a, but ['a'] gives ["a"].
  if (typeof value === 'string') return depth ? JSON.stringify(value) : value;
  if (typeof value === 'function') return `[функция ${value.name || 'без имени'}]`;
  if (value === null || typeof value !== 'object') return typeof value === 'bigint' ? `${value}n` : String(value);
  if (value instanceof Error) return value.stack ? `${value.name}: ${value.message}\n${value.stack}`.trim() : String(value);
  if (value instanceof Date || value instanceof RegExp) return String(value);
  // `above` holds only the values around this one, so an object listed twice side by side is
  // written out twice, and only a real circle is cut.
  if (above.includes(value)) return '[круг]';
  // Values at depths 0 to 4 are opened, deeper ones are shortened.
  if (depth > 4) return Array.isArray(value) ? '[…]' : '{…}';
  const inner = (one: unknown) => inspect(one, depth + 1, [...above, value]);
  if (Array.isArray(value)) return listed('[', value.map(inner), ']');
  if (value instanceof Map)
    return listed(
      'Map {',
      [...value].map(([key, one]) => `${inner(key)} => ${inner(one)}`),
      '}',
    );
  if (value instanceof Set) return listed('Set {', [...value].map(inner), '}');
  return listed(
    '{',
    Object.entries(value).map(([key, one]) => `${key}: ${inner(one)}`),
    '}',
  );
}

function listed(open: string, items: string[], close: string): string {
  if (!items.length) return open + close;
  const line = items.join(', ');
  // Short lists stay on one line: [1, 2], but { a: 1 } with spaces.
  if (line.length < 72 && !line.includes('\n')) return open.length > 1 || open === '{' ? `${open} ${line} ${close}` : open + line + close;
  // Indents every line of the items, so nested blocks move right by two spaces per level.
  return `${open}\n  ${items.join(',\n').replaceAll('\n', '\n  ')}\n${close}`;
}

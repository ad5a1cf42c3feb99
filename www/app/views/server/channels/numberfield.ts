import { selectField } from '#kit/form';
import type { Html } from '#kit/html';

/** A select field for a number. The present value is included even if it isn't among those offered. */
export const numberField = (name: string, label: string, offered: number[], present: number, text: (value: number) => string): Html => {
  const all = [...new Set([...offered, present])].sort((a, b) => a - b);
  return selectField(
    name,
    label,
    all.map((value) => [String(value), text(value)]),
    String(present),
  );
};

/** One line of the report: what was measured, its bound, and the figure. */
export const line = (what, bound, value) => console.log(`${what.padEnd(66)} ${bound.padEnd(18)} ${value}`);

export const kb = (bytes) => `${(bytes / 1024).toFixed(1)} KB`;
export const ratio = (value, base, digits = 1) =>
  `${(value / base).toFixed(2)} times (${value.toFixed(digits)} to ${base.toFixed(digits)} ms)`;
export const median = (list) => list.sort((a, b) => a - b)[list.length >> 1];

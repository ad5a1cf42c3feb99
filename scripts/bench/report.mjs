/** One line of the report: what was measured, its bound, and the figure. */
export const line = (what, bound, value) => console.log(`${what.padEnd(66)} ${bound.padEnd(18)} ${value}`);

/** Runs what prints a figure, or more. What can't be measured gets a line of its own, and the rest goes on. */
export async function unlessBroken(what, bound, measure) {
  try {
    await measure();
  } catch (error) {
    line(what, bound, `not measured: ${String(error?.message ?? error).split('\n', 1)}`);
  }
}

export const kb = (bytes) => `${(bytes / 1024).toFixed(1)} KB`;
export const ratio = (value, base, digits = 1) =>
  `${(value / base).toFixed(2)} times (${value.toFixed(digits)} to ${base.toFixed(digits)} ms)`;
export const median = (list) => list.sort((a, b) => a - b)[list.length >> 1];

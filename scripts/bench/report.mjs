/** Prints a measurement with its bound. */
export const line = (what, bound, value) => console.log(`${what.padEnd(66)} ${bound.padEnd(18)} ${value}`);

/** Runs a measurement. If it fails, prints that and goes on with the others. */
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

/** Clocks are corrected by a few seconds now and then. */
const CORRECTION = 5000;

/**
 * Returns a function that tells how many ms have passed. `Date.now` can be set back, and `performance.now` stops while the device sleeps:
 * the larger figure counts. Once the clock was set back, the time is infinite.
 */
export function stopwatch(): () => number {
  const [clock, page] = [Date.now(), performance.now()];
  return () => {
    const [byClock, byPage] = [Date.now() - clock, performance.now() - page];
    return byClock < byPage - CORRECTION ? Number.POSITIVE_INFINITY : Math.max(byClock, byPage);
  };
}

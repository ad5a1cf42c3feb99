/** Clocks are set right by a few seconds now and then. */
const CORRECTION = 5000;

/**
 * Starts to measure; the answer tells how many ms have passed. The device's clock can be set back, and the page's own stands
 * still while the device sleeps: so the later one counts, and where somebody has turned the clock, no length of time is too long.
 */
export function stopwatch(): () => number {
  const [clock, page] = [Date.now(), performance.now()];
  return () => {
    const [byClock, byPage] = [Date.now() - clock, performance.now() - page];
    return byClock < byPage - CORRECTION ? Number.POSITIVE_INFINITY : Math.max(byClock, byPage);
  };
}

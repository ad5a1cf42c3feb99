/** Timers that end with the service. What fails in one is told and ends nothing else. */
export function laterUntilEnd(log: (text: string) => void): { after: (ms: number, run: () => void) => void; end: () => void } {
  const timers = new Set<NodeJS.Timeout>();
  let ended = false;
  return {
    after(ms, run) {
      if (ended) return;
      const timer = setTimeout(() => {
        timers.delete(timer);
        try {
          run();
        } catch (error) {
          log(`Later: ${error instanceof Error ? error.stack : error}`);
        }
      }, ms);
      timers.add(timer);
    },
    end() {
      ended = true;
      for (const timer of timers) clearTimeout(timer);
    },
  };
}

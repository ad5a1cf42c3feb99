const LONGEST_MS = 12;

/** Does long work that stops now and then of itself, with pauses in which the page can answer its user. */
export async function inTurns<T>(work: Generator<void, T>): Promise<T> {
  for (;;) {
    const since = performance.now();
    while (performance.now() - since < LONGEST_MS) {
      const step = work.next();
      if (step.done) return step.value;
    }
    await pause();
  }
}

/** A timer would wait for a whole second in a window that nobody looks at. */
function pause(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((done) => {
    port1.onmessage = () => {
      port1.close();
      done();
    };
    port2.postMessage(0);
  });
}

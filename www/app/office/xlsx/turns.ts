const LONGEST_MS = 12;

/** Runs long work in short pieces, with pauses in which the page can react to the user. */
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

/** In a hidden window, `setTimeout` would wait for a whole second. */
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

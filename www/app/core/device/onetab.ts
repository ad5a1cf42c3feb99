/** Runs the work when no other tab does the same. Pages over plain http have no locks and run it at once. */
export const inOneTab = <T>(thing: string, work: () => Promise<T>): Promise<T> =>
  navigator.locks ? navigator.locks.request(`quorvex-${thing}`, work) : work();

/** Holds a lock for this tab until the signal fires. False when another tab has it. */
export const takeForTab = (thing: string, signal: AbortSignal): Promise<boolean> =>
  new Promise((answer) => {
    if (!navigator.locks) return answer(true);
    void navigator.locks.request(`quorvex-${thing}`, { ifAvailable: true }, (lock) => {
      answer(!!lock);
      return lock && !signal.aborted ? new Promise((end) => signal.addEventListener('abort', end)) : undefined;
    });
  });

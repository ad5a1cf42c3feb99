/** Does the work when no other tab is about the same thing. A plain-http page has no such locks, and does it at once. */
export const inOneTab = <T>(thing: string, work: () => Promise<T>): Promise<T> =>
  navigator.locks ? navigator.locks.request(`quorvex-${thing}`, work) : work();

/** Takes a thing for this tab until the signal fires. False when another tab has it. */
export const takeForTab = (thing: string, signal: AbortSignal): Promise<boolean> =>
  new Promise((answer) => {
    if (!navigator.locks) return answer(true);
    void navigator.locks.request(`quorvex-${thing}`, { ifAvailable: true }, (lock) => {
      answer(!!lock);
      return lock && !signal.aborted ? new Promise((end) => signal.addEventListener('abort', end)) : undefined;
    });
  });

/** Does the work when no other tab is about the same thing. A plain-http page has no such locks, and does it at once. */
export const inOneTab = <T>(thing: string, work: () => Promise<T>): Promise<T> =>
  navigator.locks ? navigator.locks.request(`quorvex-${thing}`, work) : work();

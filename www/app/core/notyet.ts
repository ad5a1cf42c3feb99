/** Stands for an opener whose screen is still to come: calling it tells the console and nothing else. */
export const notYet = <A extends unknown[], R = void>(name: string) =>
  Object.assign((..._args: A) => console.debug(`"${name}" is not built yet`) as R | undefined, { notYet: true });

/** A control that would only lead to a screen still to come stays hidden. */
export const isReady = (opener: object): boolean => !('notYet' in opener);

/** Runs the function later, unless the signal of its owner fires first. */
export function after(ms: number, run: () => void, signal?: AbortSignal): () => void {
  if (signal?.aborted) return () => {};
  const cancel = () => {
    clearTimeout(timer);
    signal?.removeEventListener('abort', cancel);
  };
  const timer = setTimeout(() => {
    signal?.removeEventListener('abort', cancel);
    run();
  }, ms);
  signal?.addEventListener('abort', cancel);
  return cancel;
}

/** Ends a promise that may fail without harm: `load().catch(ignore)`. Only the console of whoever develops it tells why. */
export function ignore(error: unknown): void {
  if (import.meta.env.MODE === 'development') console.debug('Ignored:', error);
}

export const sleep = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms));

/**
 * For searches, filters and tabs that ask the service while the user goes on: each call gets a test
 * that tells whether it is still the latest one, and drops its answer when it isn't.
 *
 *     const begin = latest();
 *     const current = begin();
 *     const found = await api.get(path);
 *     if (current()) draw(found);
 */
export function latest(): () => () => boolean {
  let newest = 0;
  return () => {
    const mine = ++newest;
    return () => mine === newest;
  };
}

/** Collects calls and runs once, the given time after the last of them. */
export function debounce(ms: number, run: () => void): Debounced {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const call = () => {
    clearTimeout(timer);
    timer = setTimeout(call.now, ms);
  };
  call.cancel = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  call.now = () => {
    if (timer === undefined) return;
    call.cancel();
    run();
  };
  return call;
}

export interface Debounced {
  (): void;
  cancel(): void;
  /** Runs at once, if a call waits. */
  now(): void;
}

/** The moment after the next frame was drawn: what runs then has a task of its own, and the frame after it only draws. */
export const afterFrame = (): Promise<void> => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));

const collected = (run: () => void, wait: (go: () => void) => void): (() => void) => {
  let waiting = false;
  return () => {
    if (waiting) return;
    waiting = true;
    wait(() => {
      waiting = false;
      run();
    });
  };
};

/** Collects calls and runs once, after the next frame. */
export const perFrame = (run: () => void): (() => void) => collected(run, (go) => void afterFrame().then(go));

/** Collects calls and runs once, just before the next frame: for a little that shows together with what else changes. */
export const withFrame = (run: () => void): (() => void) => collected(run, requestAnimationFrame);

/**
 * Loads a part when it is first wanted. All who wait for it go on in the order in which they came; each with an `import()` of
 * their own, they would not.
 */
export function lazy<T>(load: () => Promise<T>): () => Promise<T> {
  let coming: Promise<T> | undefined;
  const again = (error: unknown) => {
    coming = undefined;
    throw error;
  };
  return () => (coming ??= load().catch(again));
}

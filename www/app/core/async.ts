/** Runs the function later, unless the signal fires first. The returned function cancels it. */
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

/** For promises whose failure does no harm: `load().catch(ignore)`. While developing, the console shows the error. */
export function ignore(error: unknown): void {
  if (import.meta.env.MODE === 'development') console.debug('Ignored:', error);
}

export const sleep = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms));

/**
 * For searches, filters and tabs: each call returns a test that tells whether it is still the latest,
 * so that late answers are dropped.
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

/** Runs once, the given time after the last call. */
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
  /** Runs a waiting call at once. */
  now(): void;
}

/** Resolves after the next frame was drawn, in a task of its own. Work that starts then doesn't delay that frame. */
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

/** Collects the calls until the next frame, and runs once after it was drawn. */
export const perFrame = (run: () => void): (() => void) => collected(run, (go) => void afterFrame().then(go));

/** Collects the calls until the next frame, and runs once just before it is drawn. For small changes only. */
export const withFrame = (run: () => void): (() => void) => collected(run, requestAnimationFrame);

/**
 * Loads a part when it is first needed. All callers go on in the order in which they came, which separate `import()` calls don't promise.
 */
export function lazy<T>(load: () => Promise<T>): () => Promise<T> {
  let coming: Promise<T> | undefined;
  const again = (error: unknown) => {
    coming = undefined;
    throw error;
  };
  return () => (coming ??= load().catch(again));
}

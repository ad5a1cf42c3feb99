/** The calls in which somebody is seen. */
const seen = new Set<object>();
let held: WakeLockSentinel | null = null;

const isHeld = (): boolean => !!held && !held.released;

async function follow(): Promise<void> {
  if (!seen.size) {
    void held?.release();
    held = null;
  }
  if (!seen.size || document.hidden || isHeld()) return;
  const lock = await navigator.wakeLock?.request('screen').catch(() => null);
  // The call may be over by now, and of two that were asked for one is enough.
  if (!seen.size || isHeld()) void lock?.release();
  else held = lock ?? null;
}

/** Keeps the screen lit as long as a call has something to see: a phone that falls asleep takes the camera along. */
export function stayLit(call: object, sees: boolean): void {
  if (seen.has(call) === sees) return;
  if (sees) seen.add(call);
  else seen.delete(call);
  void follow();
}

// The browser lets it go dark again whenever the page is hidden.
document.addEventListener('visibilitychange', () => void follow());

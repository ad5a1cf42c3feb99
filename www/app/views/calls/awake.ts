/** The calls that show a video. */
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
  // The call may have ended while the lock was requested, and two requests may have run at once.
  if (!seen.size || isHeld()) void lock?.release();
  else held = lock ?? null;
}

/** Keeps the screen on while a call shows a video. A phone that goes to sleep would also stop the camera. */
export function stayLit(call: object, sees: boolean): void {
  if (seen.has(call) === sees) return;
  if (sees) seen.add(call);
  else seen.delete(call);
  void follow();
}

// Browsers release the lock whenever the page is hidden.
document.addEventListener('visibilitychange', () => void follow());

/** The text of the disabled button. */
export function waitText(seconds: number): string {
  if (seconds >= 3600) return `Подождите ${Math.ceil(seconds / 3600)} ч`;
  if (seconds >= 60) return `Подождите ${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
  return `Подождите ${seconds} с`;
}

/** Calls `paint` every second with the remaining time, then `over`. The returned function stops it. */
export function countdown(until: number, paint: (text: string) => void, over: () => void): () => void {
  const tick = () => {
    const seconds = Math.ceil((until - Date.now()) / 1000);
    if (seconds > 0) return paint(waitText(seconds));
    clearInterval(timer);
    over();
  };
  const timer = setInterval(tick, 1000);
  tick();
  return () => clearInterval(timer);
}

import { ApiError, api } from '#core/api';
import { forgetPlace, notePlace, placesFromHere } from '#core/messages/liveplaces';
import { hasNative } from '#core/platform';

/** All positions together go out at most so often, and the last one again when nothing moves. */
const SPACING = 5000;
const KEEP_ALIVE = 60_000;

/** The places that this page sends, by message, with the time (ms) at which each ends. */
const tracked = new Map<number, number>();
let watch: number | null = null;
let beat: ReturnType<typeof setInterval> | undefined;
let last: GeolocationCoordinates | null = null;
let sentAt = 0;

/** Where the device was seen last, as long as it is followed. */
export const lastPlace = (): GeolocationCoordinates | null => last;

/** Whether the native side has taken it over: it goes on while the page sleeps. */
function handOver(id: number, until: number): boolean {
  if (!hasNative('startLiveLocation')) return false;
  try {
    window.QuorvexNative?.startLiveLocation?.(String(id), String(until));
    return true;
  } catch {
    return false;
  }
}

/** Keeps telling where the device is, until the time has come. */
export function track(id: number, until: number): void {
  notePlace(id);
  if (handOver(id, until)) return;
  tracked.set(id, until);
  if (watch !== null || !navigator.geolocation) return;
  const follow = ({ coords }: GeolocationPosition) => send(coords);
  watch = navigator.geolocation.watchPosition(follow, () => {}, { enableHighAccuracy: true, maximumAge: 5000, timeout: 30_000 });
  beat = setInterval(() => {
    if (last) send(last, true);
    else for (const id of tracked.keys()) isOver(id);
  }, KEEP_ALIVE);
}

export function untrack(id: number): void {
  tracked.delete(id);
  forgetPlace(id);
  if (tracked.size || watch === null) return;
  navigator.geolocation.clearWatch(watch);
  clearInterval(beat);
  watch = last = null;
}

function isOver(id: number): boolean {
  const over = (tracked.get(id) ?? 0) <= Date.now();
  if (over) untrack(id);
  return over;
}

async function tell(id: number, point: object): Promise<void> {
  try {
    const { id: now = id } = await api.post<{ id?: number }>(`/api/messages/${id}/location`, point);
    const until = tracked.get(id);
    if (now === id || !until) return;
    // A history that came in before the message has given it another number.
    track(now, until);
    untrack(id);
  } catch (error) {
    // The sharing was ended elsewhere, or its message or chat is gone. Other errors pass.
    if (error instanceof ApiError && [403, 404, 410].includes(error.status)) untrack(id);
  }
}

function send(coords: GeolocationCoordinates, forced = false): void {
  last = coords;
  if (!forced && Date.now() - sentAt < SPACING) return;
  sentAt = Date.now();
  const { latitude: lat, longitude: lng, accuracy, heading } = coords;
  const point = { lat, lng, accuracy, ...(Number.isFinite(heading) && { heading }) };
  for (const id of [...tracked.keys()]) {
    if (isOver(id)) continue;
    void tell(id, point);
  }
}

/** Goes on with what was begun on this device. What the account shares from another one is that one's matter. */
export async function resumeLive(): Promise<void> {
  const answer = await api.get<{ list: { id: number; until: number }[] }>('/api/me/live-locations').catch(() => null);
  if (!answer) return;
  for (const id of placesFromHere()) {
    const running = answer.list.find((one) => one.id === id);
    if (running) track(id, running.until);
    else forgetPlace(id);
  }
}

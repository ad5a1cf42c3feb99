import { ApiError, api } from '#core/api';
import { forgetPlace, notePlace, placesFromHere } from '#core/messages/liveplaces';
import { hasNative } from '#core/platform';

/** A new position is sent at most every `SPACING` ms. Without movement, the last one is repeated every `KEEP_ALIVE` ms. */
const SPACING = 5000;
const KEEP_ALIVE = 60_000;

/** The live locations of this page, by message id, with the time (ms) at which each ends. */
const tracked = new Map<number, number>();
let watch: number | null = null;
let beat: ReturnType<typeof setInterval> | undefined;
let last: GeolocationCoordinates | null = null;
let sentAt = 0;

/** The last known position, while a live location is being shared. */
export const lastPlace = (): GeolocationCoordinates | null => last;

/** Lets the phone's application send the positions, which also works while the page sleeps. Returns false if it can't. */
function handOver(id: number, until: number): boolean {
  if (!hasNative('startLiveLocation')) return false;
  try {
    window.QuorvexNative?.startLiveLocation?.(String(id), String(until));
    return true;
  } catch {
    return false;
  }
}

/** Sends the device's position for a message until the given time. */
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

async function sendPoint(id: number, point: object): Promise<void> {
  try {
    const { id: now = id } = await api.post<{ id?: number }>(`/api/messages/${id}/location`, point);
    const until = tracked.get(id);
    if (now === id || !until) return;
    // An import has given the message a new id.
    track(now, until);
    untrack(id);
  } catch (error) {
    // The sharing was ended elsewhere, or the message or chat was deleted. Other errors are temporary.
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
    void sendPoint(id, point);
  }
}

/** Continues the live locations that were started on this device. Other devices continue their own. */
export async function resumeLive(): Promise<void> {
  const answer = await api.get<{ list: { id: number; until: number }[] }>('/api/me/live-locations').catch(() => null);
  if (!answer) return;
  for (const id of placesFromHere()) {
    const running = answer.list.find((one) => one.id === id);
    if (running) track(id, running.until);
    else forgetPlace(id);
  }
}

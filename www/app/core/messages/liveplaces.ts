import type { LocationMedia } from '#common/types';
import { api } from '../api';
import { ls } from '../ls';
import { native } from '../platform';
import { state } from '../state';

/** Whether a place is still being followed. */
export const isLive = ({ live, stopped, until = 0 }: LocationMedia): boolean => !!live && !stopped && until > Date.now();

const key = (): string => `live_${state.me?.id ?? 0}`;

/** The messages with the live places that the present account has begun on this device. */
export const placesFromHere = (): number[] => {
  const ids = ls.get<unknown>(key());
  return Array.isArray(ids) ? ids.filter((id) => typeof id === 'number') : [];
};

export const notePlace = (id: number): void => ls.set(key(), [...new Set([...placesFromHere(), id])]);

export function forgetPlace(id: number): void {
  const rest = placesFromHere().filter((other) => other !== id);
  if (rest.length) ls.set(key(), rest);
  else ls.del(key());
}

/** Tells everybody that the user no longer shares where they are. */
export async function endPlace(id: number): Promise<void> {
  forgetPlace(id);
  native('stopLiveLocation', String(id));
  await api.post(`/api/messages/${id}/location/stop`, {}, { keepalive: true });
}

/** Ends all that began here, for an account that leaves this device: others would go on seeing where it is. */
export const endPlacesFromHere = (): Promise<unknown> => Promise.allSettled(placesFromHere().map(endPlace));

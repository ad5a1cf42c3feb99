import type { LocationMedia } from '#common/types';
import { api } from '../api';
import { ls } from '../ls';
import { native } from '../platform';
import { state } from '../state';

/** Whether a live location is still being updated. */
export const isLive = ({ live, stopped, until = 0 }: LocationMedia): boolean => !!live && !stopped && until > Date.now();

const key = (): string => `live_${state.me?.id ?? 0}`;

/** The live locations that this account has begun on this device, by message. */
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

/** Stops sharing a live location. */
export async function endPlace(id: number): Promise<void> {
  forgetPlace(id);
  native('stopLiveLocation', String(id));
  await api.post(`/api/messages/${id}/location/stop`, {}, { keepalive: true });
}

/** Stops the live locations of an account that signs out here. Otherwise others would go on seeing this device. */
export const endPlacesFromHere = (): Promise<unknown> => Promise.allSettled(placesFromHere().map(endPlace));

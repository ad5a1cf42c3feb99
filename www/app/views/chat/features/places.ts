import { openMap } from '#components/map';
import type { Message } from '#core/types';
import { location } from '../bubbles/location';
import type { Feature } from '../feature';

export const feature: Feature = {
  bubbles: { location },
  messageActs: { map: (_, { media }: Message<'location'>) => openMap(Number(media?.lat), Number(media?.lng)) },
};

import { openMap } from '#components/map';
import { location } from '../bubbles/location';
import type { Feature } from '../feature';

export const feature: Feature = {
  bubbles: { location },
  messageActs: { map: (_, { media }) => openMap(Number(media?.lat), Number(media?.lng)) },
};

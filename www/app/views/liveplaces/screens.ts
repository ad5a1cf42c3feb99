import { opens } from '#kit/opens';

const places = () => import('./parts');

/** The module that draws and ends live locations. */
export const livePlaces = places;

export interface Where {
  chatId: number;
  /** The open topic of a forum. */
  topicId?: number;
}

/** Finds the user's location, and offers to send it once or to share it live. */
export const sendPlace = opens(async () => (await places()).sendPlace);

/** Follows a live location on a large map. */
export const openLiveMap = opens(async () => (await places()).openLiveMap);

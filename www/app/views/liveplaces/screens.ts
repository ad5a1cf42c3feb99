import { opens } from '#kit/opens';

const places = () => import('./parts');

/** How a place that moves is drawn and ended. */
export const livePlaces = places;

export interface Where {
  chatId: number;
  /** The open topic of a forum. */
  topicId?: number;
}

/** Finds where the user is, and offers to send it or to share the way from there. */
export const sendPlace = opens(async () => (await places()).sendPlace);

/** Shows on a large map where somebody is, and follows them. */
export const openLiveMap = opens(async () => (await places()).openLiveMap);

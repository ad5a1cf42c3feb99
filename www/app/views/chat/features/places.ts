/*
 * Opens a location on the map, live ones on the live map, and sends or stops them. Stopping asks
 * first and loads the live code after the user agrees.
 */
import type { Message } from '#common/types';
import { openMap } from '#components/map';
import { confirmDlg } from '#kit/dialog';
import { livePlaces, openLiveMap, sendPlace } from '#screens';
import type { Feature } from '../feature';

async function stop({ id }: Message): Promise<void> {
  if (await confirmDlg('Остановить трансляцию?', 'Собеседники больше не будут видеть, где вы.', 'Остановить', true))
    await (await livePlaces()).stopLive(id as number);
}

/** Locations, also live ones. */
export const feature: Feature = {
  messageActs: {
    // `Number` lets the coordinates come as text as well as numbers.
    map: (_, message: Message<'location'>) =>
      message.media?.live ? openLiveMap(message) : openMap(Number(message.media?.lat), Number(message.media?.lng)),
    stopLive: (_, message) => stop(message),
  },
  attachMenu: [
    {
      key: 'location',
      icon: 'location',
      label: 'Геопозиция',
      // The second argument is false in secret chats and true in others.
      run: ({ id, topicId, isSecret }) => sendPlace({ chatId: id, topicId }, !isSecret),
    },
  ],
};

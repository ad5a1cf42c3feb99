/*
 * Posts location messages and starts or stops live sharing. A start runs from the choice of a
 * period through the post to `track`, which needs the id from the server's answer and so can't
 * come earlier. A stop ends the tracking on this page before it tells the server.
 */
import type { LocationMedia, Message } from '#common/types';
import { postToChat } from '#core/chats/opentopics';
import { endPlace } from '#core/messages/liveplaces';
import { onMessage } from '#core/messages/messages';
import { inLine } from '#core/messages/outbox';
import { resender } from '#core/net/resend';
import { showError } from '#kit/actions';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import type { Where } from './screens';
import { track, untrack } from './tracker';

/** Values in seconds. */
const PERIODS = [
  { value: 900, label: '15 минут' },
  { value: 3600, label: '1 час' },
  { value: 28_800, label: '8 часов' },
];

/**
 * Supplies the `key` that goes out with the body of each post.
 */
const resend = resender();

/** Sends a location to the chat. `where` has the topic from the beginning: the user may have opened another one since. */
export async function postPlace({ chatId, topicId }: Where, media: LocationMedia): Promise<Message> {
  // A `topicId` of 0 is treated like a missing one.
  const body = { type: 'location', media, topic_id: topicId || undefined } as const;
  const message = await resend([chatId, body], (key) => inLine(chatId, () => postToChat(chatId, { ...body, key })));
  onMessage(message, true);
  return message;
}

/** Asks for a period and starts a live location. */
export async function startLive(where: Where, place: LocationMedia): Promise<void> {
  const period = await actionSheet(
    PERIODS.map((choice) => ({ ...choice, icon: 'clock' as const })),
    'Транслировать геопозицию',
  );
  // Nothing has been posted at this point, so a dismissed choice leaves nothing to undo.
  if (!period) return;
  try {
    const { id, media } = await postPlace(where, { ...place, live_period: period });
    if (!id) return;
    // The end named in the answer comes first. Without it the end is reckoned from this device's
    // clock: a period of 900 ends 900,000 ms from now.
    track(id, (media as LocationMedia).until ?? Date.now() + period * 1000);
    haptic(15);
    toast('Трансляция геопозиции началась');
  } catch (error) {
    showError(error);
  }
}

/**
 * Untracking comes first, so this page sends no further position while the server is being asked.
 * If that request fails, the error is shown and the tracking stays off.
 */
export async function stopLive(id: number): Promise<void> {
  untrack(id);
  await endPlace(id).catch(showError);
}

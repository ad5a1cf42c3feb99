import type { Message, MessageType } from '#common/types';
import { untilLoaded } from '#core/net/untilanswered';
import type { Body } from '../bubbles/frame';
import { inWords } from '../bubbles/text';
import type { ChatView } from '../view';
import { updateRow } from './draw';

/**
 * Draws messages with a module that loads on first use. Until it has loaded, they show their text in words; without a
 * network it is tried again with the next connection.
 */
export function later<T extends MessageType>(load: () => Promise<Body<T>>): Body<T> {
  let body: Body<T> | undefined;
  let loading = false;
  let waiting: [ChatView, Message][] = [];

  const begin = async () => {
    loading = true;
    body = await untilLoaded(load);
    const rows = waiting;
    waiting = [];
    for (const [view, { id, temp }] of rows) {
      const message = view.drawn.get((id ?? temp) as number);
      if (message && !view.signal.aborted) updateRow(view, message);
    }
  };
  return (frame) => {
    if (body) return body(frame);
    waiting.push([frame.view, frame.message]);
    if (!loading) void begin();
    return inWords(frame as Parameters<Body>[0]);
  };
}

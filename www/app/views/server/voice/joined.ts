import { bus } from '#core/bus';
import { running } from '#core/calls';
import type { Events } from '#core/events';
import { $, $$ } from '#kit/html';
import { drawChannels } from '../page/channels';
import type { ServerView } from '../page/view';
import { drawVoiceBar } from './bar';
import { talks } from './lines';

/** A channel's call has the channel's id as a negative number. */
const channelOf = ({ data }: ServerView, call: number) => data?.channels.find(({ id }) => id === -call);

/** Updates the people in a voice channel. Returns whether the channel is one of this server. */
export function takeCall(server: ServerView, { chat_id, state }: Events['ws:gcall:state']): boolean {
  const channel = channelOf(server, chat_id);
  if (channel) channel.voice = state;
  return !!channel;
}

/** Updates the voice channels while the server's page is open. */
export function followVoice(server: ServerView): void {
  const { signal, list } = server;
  const on = <E extends keyof Events>(event: E, run: (payload: Events[E]) => void) => bus.on(event, run, { signal });
  on('ws:gcall:state', (frame) => takeCall(server, frame) && drawChannels(server));
  on('ws:gcall:speak', ({ chat_id, user_id, on }) => {
    const person = channelOf(server, chat_id)?.voice?.participants.find(({ id }) => id === user_id);
    if (!person) return;
    person.speaking = on;
    for (const row of $$(`.srv-who[data-value="${user_id}"]`, list)) row.classList.toggle('speaking', talks(person));
  });
  on('ws:user:activity', ({ user_id, activity }) => {
    const everybody = server.data?.channels.flatMap(({ voice }) => voice?.participants ?? []) ?? [];
    const same = everybody.filter(({ id }) => id === user_id);
    for (const person of same) person.activity = activity;
    if (same.length) drawChannels(server);
  });
  let joined = running.group?.chatId;
  on('gcall:changed', () => {
    drawVoiceBar(server);
    if (joined === running.group?.chatId) return;
    joined = running.group?.chatId;
    drawChannels(server);
    // The voice bar has just appeared and may cover the channel.
    $('.srv-ch.joined', list)?.scrollIntoView({ block: 'nearest' });
  });
}

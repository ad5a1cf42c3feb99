/*
 * Refuses group messages whose kind or links the writer has no right to send. One handler judges a
 * draft by its type, the other a text by the sites in it, and both ask for the right within the
 * topic concerned.
 */
import type { Right } from '#common/chats/rights';
import type { MessageType } from '#common/types';
import type { Service } from '../base/service';
import { need, topicOf } from '../chats/rights';
import { sitesIn } from './links';

/** The right that a kind of message needs, besides the right to write. */
const NEEDED: { [T in MessageType]?: Right } = {
  image: 'send_media',
  video: 'send_media',
  album: 'send_media',
  file: 'send_media',
  audio: 'send_media',
  voice: 'send_voice',
  videonote: 'send_voice',
  sticker: 'use_stickers',
  gif: 'use_stickers',
  poll: 'create_polls',
};

/** Checks what members put into their messages. */
export function content(service: Service): void {
  const { events } = service;
  events.on('sending', ({ chat, member, draft }) => {
    if (chat.type !== 'group') return;
    const topic = topicOf(chat, draft);
    // Types without an entry, such as plain text, need no further right here.
    const right = NEEDED[draft.type];
    if (right) need(service, chat, member, right, undefined, topic);
  });
  events.on('saying', ({ chat, member, topic_id, text }) => {
    // Sites merely named, without a protocol, count as links too.
    if (chat.type === 'group' && sitesIn(text).length) need(service, chat, member, 'send_links', undefined, topicOf(chat, { topic_id }));
  });
}

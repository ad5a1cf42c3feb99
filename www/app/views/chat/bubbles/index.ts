import type { Message } from '#core/types';
import { album } from './album';
import { audio } from './audio';
import { call } from './call';
import { contact } from './contact';
import { file } from './file';
import type { Body } from './frame';
import { location } from './location';
import { media } from './media';
import { sticker } from './sticker';
import { inWords, text, unknown } from './text';
import { videonote } from './videonote';
import { voice } from './voice';

const BODIES: Partial<Record<Message['type'], Body>> = {
  text,
  image: media,
  gif: media,
  video: media,
  album,
  sticker,
  voice,
  videonote,
  file,
  audio,
  call,
  location,
  contact,
};

/** Media that open only under conditions: seen once, hidden until a tap, or still to be bought. */
const isGuarded = ({ media, price, unlocked }: Message): boolean =>
  !!media &&
  (!!media.once ||
    !!media.spoiler ||
    !!media.items?.some((item) => 'spoiler' in item && item.spoiler) ||
    (!!price && !!media.locked && !unlocked));

export const bodyOf = (message: Message): Body => (isGuarded(message) ? inWords : (BODIES[message.type] ?? unknown));

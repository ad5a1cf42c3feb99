/*
 * Opens, loads and keeps pictures and videos, and offers the gallery and the camera as sources for
 * new ones. What is picked goes through `pickInto` to the composer tray; nothing is sent from
 * here.
 */
import { isKind } from '#common/messages/content';
import type { Message } from '#common/types';
import { addToStickers, openViewer, saveGif } from '#screens';
import { dsLoaded } from '../bubbles/held';
import { pickInto } from '../composer/tray';
import type { Feature } from '../feature';
import { updateRow } from '../list/draw';

/**
 * The viewer takes a list and a position in it. An album gives its own items, so index 2 opens the
 * third. A single picture becomes a list of one and takes its `type` from the message.
 */
function openMedia(message: Message<'image' | 'gif' | 'video' | 'album'>, index: number): void {
  openViewer(isKind(message, 'album') ? (message.media?.items ?? []) : [{ ...message.media, type: message.type }], index, message);
}

export const feature: Feature = {
  messageActs: {
    // `data-i` is text, hence `Number`. An element without it opens the first item.
    media: (_view, message: Message<'image' | 'gif' | 'video' | 'album'>, { dataset }) => openMedia(message, Number(dataset.i ?? 0)),
    load: (view, message) => {
      // The id must be in the set before the row is drawn again, or the drawing would not find it
      // there.
      dsLoaded.add(message.id as number);
      updateRow(view, message);
    },
  },
  messageMenu: [
    {
      key: 'saveGif',
      icon: 'bookmark',
      label: 'Сохранить GIF',
      // Messages with `__enc` are left out, here and for stickers below.
      when: (_, { type, __enc: secret }) => type === 'gif' && !secret,
      run: (_, { media }: Message<'gif'>) => saveGif(media ?? {}),
    },
    {
      key: 'addToStickers',
      icon: 'sticker',
      label: 'Добавить в стикеры',
      // Testing `url` here is what lets `run` use `media!.url!`.
      when: (_, message) => isKind(message, 'image', 'sticker') && message.media?.url && !message.__enc,
      run: (_, { media }: Message<'image' | 'sticker'>) => addToStickers(media!.url!),
    },
  ],
  attachMenu: [
    { key: 'gallery', icon: 'image', label: 'Галерея', run: (view) => pickInto(view, 'image/*,video/*', { multiple: true }) },
    { key: 'camera', icon: 'camera', label: 'Камера', run: (view) => pickInto(view, 'image/*', { capture: 'environment' }) },
    { key: 'video', icon: 'video', label: 'Видео', run: (view) => pickInto(view, 'video/*', { capture: 'environment' }) },
  ],
};

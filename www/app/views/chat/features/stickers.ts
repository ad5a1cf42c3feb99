/*
 * Opens the pack of a pressed sticker; `pack_id` must be set.
 */
import type { Message } from '#common/types';
import { openStickerPack } from '#screens';
import type { Feature } from '../feature';

export const feature: Feature = {
  messageActs: { pack: (_, { media }: Message<'sticker'>) => openStickerPack(media!.pack_id!) },
};

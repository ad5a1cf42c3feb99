import type { Message } from '#common/types';
import { openStickerPack } from '#screens';
import { sticker } from '../bubbles/sticker';
import type { Feature } from '../feature';

export const feature: Feature = {
  bubbles: { sticker },
  messageActs: { pack: (_, { media }: Message<'sticker'>) => openStickerPack(media!.pack_id!) },
};

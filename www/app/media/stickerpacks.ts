/*
 * Offers fixed emoji packs and the user's own packs. The user's list is requested once, and
 * callers share its promise through `packs`. That promise is dropped when the request fails or
 * `stickers:changed` fires, so the next call asks the server again.
 */
import type { StickerPack } from '#common/types';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { resender } from '#core/net/resend';

const pack = (id: string, title: string, list: string) => ({ id, title, list: list.split(' ') });

/** Emoji that are sent as stickers. */
export const STICKER_PACKS = [
  pack(
    'emo',
    'Эмоции',
    '😀 😁 😂 🤣 😅 😆 😉 😊 😇 🥰 😍 🤩 😘 😋 😜 🤪 🤑 🤗 🤭 🤫 🤔 🫡 🤨 😐 😏 😒 🙄 😬 😌 😴 🤤 🥵 🥶 🤯 🤠 🥳 😎 🤓 🧐 😳 🥺 🥹 😨 😰 😢 😭 😱 😤 😡 🤬 😈 💀 💩 🤡 👽 🤖',
  ),
  pack('love', 'Любовь', '❤️ 🧡 💛 💚 💙 💜 🖤 🤍 💔 ❤️‍🔥 💖 💗 💓 💞 💕 💘 💝 😻 💋 🌹 🥰 😘 🫶'),
  pack('hands', 'Жесты', '👍 👎 👏 🙌 🙏 🤝 👋 ✌️ 🤞 🤟 🤘 👌 🤌 💪 👀 🫣 🤷 🤦 🙈 🙉 🙊'),
  pack('party', 'Праздник', '🎉 🎊 🥳 🎂 🎁 🎈 ✨ 🌟 ⭐ 🔥 💯 💥 🍾 🥂 🏆 👑 💎 🚀 🌈 ⚡ 💸 💰'),
  pack('animals', 'Животные', '🐱 😺 😸 😹 🙀 🐶 🦊 🐻 🐼 🐨 🐯 🦁 🐮 🐷 🐸 🐵 🐔 🐧 🦄 🐝 🦋 🐢 🐍 🐙 🦀 🐬 🐳 🦖'),
];

let packs: Promise<StickerPack[]> | null = null;

/** The user's sticker packs. After an error, the next call asks again. */
export function stickerPacks(): Promise<StickerPack[]> {
  if (!packs) {
    const asked = api.get('/api/stickers', { as: answers.stickerPacks });
    packs = asked;
    asked.catch(() => {
      // Callers hold `asked` itself and still see the error. The comparison keeps a late failure
      // from discarding a newer request, begun after a change had emptied `packs`.
      if (packs === asked) packs = null;
    });
  }
  return packs;
}

const resend = resender();

/** Makes an empty pack. */
export const makePack = (title: string): Promise<StickerPack> =>
  resend(title, (key) => api.post<StickerPack>('/api/stickers/packs', { title, key }));

bus.on('stickers:changed', () => {
  packs = null;
});
// While nothing is cached, no list can be outdated, so the news isn't passed on.
for (const news of ['ws:stickers_changed', 'resync'] as const) bus.on(news, () => packs && bus.emit('stickers:changed'));

/** Looks of profiles for subscribers. */

/** Gradients of two or three colours. */
export const PROFILE_THEMES: Readonly<Record<string, readonly string[]>> = {
  ocean: ['#0a84ff', '#5ac8fa'],
  violet: ['#5e5ce6', '#bf5af2'],
  sunset: ['#ff9f0a', '#ff375f'],
  mint: ['#30d158', '#64d2ff'],
  rose: ['#ff2d55', '#ff9ec4'],
  gold: ['#b8860b', '#ffd60a'],
  night: ['#151538', '#5e5ce6'],
  aurora: ['#00c7be', '#7b61ff', '#ff2d92'],
  fire: ['#ff3b30', '#ff9500', '#ffcc00'],
  forest: ['#1e5631', '#34c759'],
};

/** Emoji that can stand beside a name. */
export const STATUS_EMOJI: readonly string[] =
  '😎 🔥 ❤️ ⭐ 👑 💎 🚀 😇 🤩 🥳 😴 🤔 💯 ✨ 🌈 🎮 🎧 ⚡ 🍀 🦄 🐱 🌹 🎉 💸 🏆 😈 🤖 🫶 👀'.split(' ');

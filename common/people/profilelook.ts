/** What subscribers can dress their profile in. The service checks against the same tables. */

/** Colours of a profile, from two or three `#rrggbb`, by key. */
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

/** What can stand beside a name. */
export const STATUS_EMOJI: readonly string[] =
  '😎 🔥 ❤️ ⭐ 👑 💎 🚀 😇 🤩 🥳 😴 🤔 💯 ✨ 🌈 🎮 🎧 ⚡ 🍀 🦄 🐱 🌹 🎉 💸 🏆 😈 🤖 🫶 👀'.split(' ');

import type { Plugin } from 'vite';

/**
 * When a sheet with a cascade layer comes later, Chromium lays out every text of the page again: on a phone a tenth of a
 * second for each screen that opens for the first time. So the sheets of screens have none, and one that was written with a
 * layer loses it here. They still win over the kit, and what has to win over them says so (`still` in the tokens).
 */
export function lateStyles(): Plugin {
  return {
    name: 'late-styles',
    enforce: 'pre',
    transform: {
      filter: { id: /\/www\/app\/.*\.css(\?|$)/ },
      handler: (code) => ({ code: code.replace(/@layer (kit|screens) \{/g, '@media all {'), map: null }),
    },
  };
}

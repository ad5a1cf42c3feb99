import type { Plugin } from 'vite';

/**
 * Removes cascade layers from the style sheets of screens. When a sheet with a layer loads later, Chromium lays out all texts of
 * the page again, which takes a phone a tenth of a second. Without a layer, these sheets still win over the kit; what must win over
 * them is marked (`still` in the tokens).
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

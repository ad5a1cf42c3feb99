import { type Html, html } from './html';

/** An icon that only one part needs: its path comes with that part, from a copy of the library like `@mdi/js?office`. */
export const toolIcon = (path: string, size = 22): Html =>
  html`<svg class="ic" width="${size}" height="${size}" viewBox="0 0 24 24" aria-hidden="true"><path d="${path}"/></svg>`;

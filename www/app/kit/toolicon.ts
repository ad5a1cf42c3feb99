import { type Html, html } from './html';

/** An icon that only one part needs. Its path comes with that part, imported from a copy of the library such as `@mdi/js?office`. */
export const toolIcon = (path: string, size = 22): Html =>
  html`<svg class="ic" width="${size}" height="${size}" viewBox="0 0 24 24" aria-hidden="true"><path d="${path}"/></svg>`;

import { type Html, html } from '#kit/html';

/** An icon that only the editors need: its path comes with them, from `@mdi/js?office`. */
export const toolIcon = (path: string, size = 22): Html =>
  html`<svg class="ic" width="${size}" height="${size}" viewBox="0 0 24 24" aria-hidden="true"><path d="${path}"/></svg>`;

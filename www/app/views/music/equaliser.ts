import { html } from '#kit/html';

/** Three little bars that dance while a track plays. */
export const equaliser = html`<span class="audio-eq" aria-hidden="true"><i></i><i></i><i></i></span>`;

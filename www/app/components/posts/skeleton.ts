/*
 * Repeats one empty post three times, with the classes of a real card, so that the placeholders
 * share its styles.
 */
import { html } from '#kit/html';

const POST = html`
  <div class="post">
    <div class="post-head"><span class="sk"></span><span class="grow"><i class="sk"></i><i class="sk"></i></span></div>
    <div class="post-text"><i class="sk"></i><i class="sk"></i></div>
    <div class="sk"></div>
  </div>`;

/** Placeholders for loading posts. */
export const skeletonPosts = html`<div class="posts waits">${Array(3).fill(POST)}</div>`;

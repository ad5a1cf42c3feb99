/*
 * Offers up to six known tags for the one being typed in a text field, and puts the chosen one in
 * with a space after it.
 */
import { plural } from '#common/format';
import type { TagCount } from '#common/types';
import { suggestions } from '#components/suggestions';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { similarHashtags } from './known';

const MOST = 6;

/**
 * The sign must start the text or follow white space, so "a#b" suggests nothing.
 */
export const attachHashtags = (field: HTMLTextAreaElement, host: HTMLElement, signal: AbortSignal): void =>
  suggestions<TagCount>(field, host, {
    word: /(?:^|\s)#([\p{L}\d_]{1,64})$/u,
    find: async (tag) => (await similarHashtags(tag)).slice(0, MOST),
    row: ({ tag, count }) =>
      html`${icon('hash', 20)}<b class="name">#${tag}</b><small>${plural(count, 'сообщение', 'сообщения', 'сообщений')}</small>`,
    text: ({ tag }) => `${tag} `,
    signal,
  });

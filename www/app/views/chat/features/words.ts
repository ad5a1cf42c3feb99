/*
 * Offers to translate or copy a message's text; the `untranslate` act runs the same function as
 * the menu entry.
 */
import type { Message } from '#common/types';
import { state } from '#core/state';
import { copyText } from '#kit/clipboard';
import type { Feature } from '../feature';
import type { ChatView } from '../view';

const translate = async (view: ChatView, message: Message) => (await import('../words/ask')).translate(view, message);

export const feature: Feature = {
  messageActs: { untranslate: translate },
  messageMenu: [
    {
      key: 'translate',
      icon: 'globe',
      label: 'Перевести',
      // Besides having text that isn't secret, the message needs either the user's `translates` or
      // its own `known_words`.
      when: (_, { text, type, known_words, __enc: secret }) =>
        text && !secret && type !== 'giveaway' && (state.me?.translates || known_words),
      run: translate,
    },
    { key: 'copy', icon: 'copy', label: 'Копировать', when: (_, { text }) => text, run: (_, { text }) => copyText(text!) },
  ],
};

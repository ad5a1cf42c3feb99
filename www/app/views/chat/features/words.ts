import type { Message } from '#core/types';
import { copyText } from '#kit/clipboard';
import { text } from '../bubbles/text';
import { focusComposer } from '../composer/field';
import type { Feature } from '../feature';
import type { ChatView } from '../view';

function startInline(view: ChatView, bot: string): void {
  if (!view.ta) return;
  view.ta.setRangeText(`@${bot} `, 0, 0, 'end');
  view.ta.dispatchEvent(new Event('input', { bubbles: true }));
  focusComposer(view);
}

const translate = async (view: ChatView, message: Message) => (await import('../words/ask')).translate(view, message);

export const feature: Feature = {
  bubbles: { text },
  messageActs: {
    untranslate: translate,
    viaBot: (view, { via_bot: bot }) => bot && startInline(view, bot.username),
  },
  messageMenu: [
    {
      key: 'translate',
      icon: 'globe',
      label: 'Перевести',
      when: (_, { text, type, __enc: secret }) => text && !secret && type !== 'giveaway',
      run: translate,
    },
    { key: 'copy', icon: 'copy', label: 'Копировать', when: (_, { text }) => text, run: (_, { text }) => copyText(text!) },
  ],
};

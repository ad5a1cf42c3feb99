import { copyText } from '#kit/clipboard';
import { isReady, translateInto } from '#screens';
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

export const feature: Feature = {
  bubbles: { text },
  messageActs: {
    viaBot: (view, { via_bot: bot }) => bot && startInline(view, bot.username),
  },
  messageMenu: [
    {
      key: 'translate',
      icon: 'globe',
      label: 'Перевести',
      when: (_, { text, type, __enc: secret }) => isReady(translateInto) && text && !secret && type !== 'giveaway',
      run: (_, message) => translateInto(message),
    },
    { key: 'copy', icon: 'copy', label: 'Копировать', when: (_, { text }) => text, run: (_, { text }) => copyText(text!) },
  ],
};

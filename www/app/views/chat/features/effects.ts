import type { Message } from '#common/types';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { isMe } from '#core/state';
import type { Feature } from '../feature';
import { submitText } from '../sending/send';
import type { ChatView } from '../view';

/** Effects of messages older than this (ms) play only on a tap. */
const FRESH = 60_000;

const play = async ({ effect }: Message): Promise<void> => {
  if (effect) (await import('#media/effects')).playEffect(effect);
};

/** The user's own effect plays with the pending copy, those of others shortly after their message has arrived. */
function follow(view: ChatView, message: Message): void {
  if (message.chat_id !== view.id || !message.effect) return;
  if (message.pending) void play(message);
  else if (!isMe(message.sender) && Date.now() - message.created_at < FRESH) after(250, () => void play(message), view.signal);
}

export const feature: Feature = {
  messageActs: { effect: (_, message) => play(message) },
  sendMenu: [
    {
      key: 'effect',
      icon: 'sparkles',
      label: 'Отправить с эффектом',
      sub: () => 'Конфетти, сердечки, салют…',
      when: ({ chat, isSecret }) => !isSecret && (chat.type === 'private' || chat.type === 'group'),
      run: async (view, text) => {
        const effect = await (await import('../effects/pick')).pickEffect();
        if (effect) await submitText(view, text, { effect });
      },
    },
  ],
  onOpen: (view) => bus.on('msg:new', (message) => follow(view, message), { signal: view.signal }),
};

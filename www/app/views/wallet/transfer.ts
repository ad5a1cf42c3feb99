/*
 * Opens the shared amount sheet for a transfer to a person or for a donation. The sheet collects
 * the amount and the comment; the functions here decide where they are sent and what is said
 * afterwards.
 */
import { coins } from '#common/money';
import type { Chat, User } from '#common/types';
import { pay } from '#components/pay';
import { toast } from '#kit/toast';
import { amountSheet } from './amount';

export function sendTransfer(user: User, onDone?: () => void): void {
  amountSheet({
    title: 'Перевод',
    to: user,
    button: 'Перевести',
    async onSubmit(amount, comment) {
      // A failed payment throws here, so neither the toast nor `onDone` follows.
      await pay('/api/wallet/transfer', { to_user_id: user.id, amount, comment });
      toast(`Отправлено ${coins(amount)}`);
      onDone?.();
    },
  });
}

/** Donates to a group or channel, or to the author of a post. */
export function donate(what: { chat: Chat } | { post: { id: number; author: User } }): void {
  // `order` holds either `chat_id` or `post_id`, never both, and is merged into the request as it
  // is. For a post the sheet shows its author, but the server gets the post's id.
  const [title, to, order] =
    'chat' in what
      ? ['Поддержать канал', what.chat, { chat_id: what.chat.id }]
      : ['Поддержать автора', what.post.author, { post_id: what.post.id }];
  amountSheet({
    title,
    to,
    button: 'Поддержать',
    presets: [5, 25, 100, 250],
    async onSubmit(amount, comment) {
      await pay('/api/wallet/donate', { ...order, amount, comment });
      toast('Спасибо за поддержку! 💜');
    },
  });
}

/*
 * Handles answering, quoting and editing, which share the bar above the field. The menu entries
 * set that bar through `setReply` or `setEdit`, `renderBar` draws it, and `unbar` closes it.
 */
import { canEdit } from '#common/messages/kinds';
import { previewText } from '#core/messages/preview';
import { isMe } from '#core/state';
import { html } from '#kit/html';
import { privateReply } from '#screens';
import { renderBar } from '../composer/bar';
import { closeBar, setEdit, setReply } from '../composer/replybar';
import type { Feature } from '../feature';
import { jumpOrLoad } from '../list/load';

export const feature: Feature = {
  fieldParts: [{ key: 'reply', at: 'above', markup: html`<div class="c-bar" hidden></div>`, draw: renderBar }],
  fieldActs: (view) => ({ unbar: () => closeBar(view) }),
  messageActs: {
    // Jumps to the answered message, also telling `jumpOrLoad` whether it was deleted. A message
    // that answers nothing is ignored.
    reply: (view, { reply_to: answered }) => answered && jumpOrLoad(view, answered.id, answered.deleted),
  },
  messageMenu: [
    { key: 'reply', icon: 'reply', label: 'Ответить', when: (view) => view.canPost, run: setReply },
    {
      key: 'quote',
      icon: 'quote',
      label: 'Цитировать',
      when: (view, { id, text, __enc: secret }) => view.canPost && text && id && !secret,
      run: async (view, message) => {
        const quote = await (await import('../words/quote')).pickQuote(message);
        // With no quote chosen, the bar stays as it was.
        if (quote) setReply(view, message, quote);
      },
    },
    {
      key: 'privateReply',
      icon: 'user',
      label: 'Ответить лично',
      when: ({ chat }, { sender }) => chat.type === 'group' && sender && !isMe(sender) && !sender.is_bot,
      // A message without text, such as a bare picture, is represented by its preview.
      run: ({ chat }, message) => privateReply({ user: message.sender!, text: message.text || previewText(message), from: chat.title }),
    },
    {
      key: 'edit',
      icon: 'edit',
      label: 'Изменить',
      // Your own messages can be edited wherever you may post, and outside channels even where you
      // may not. `canCorrect` opens the messages of others too. In both cases `canEdit` must
      // agree, and messages with `__enc` are excluded.
      when: (view, message) =>
        ((isMe(message.sender) && (view.canPost || !view.isChannel)) || view.canCorrect) && canEdit(message) && !message.__enc,
      run: setEdit,
    },
  ],
};

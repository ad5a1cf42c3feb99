/*
 * Draws one row of the topic list as HTML from the chat and the topic alone, without keeping any
 * state. The second line holds the preview of the last message, followed by an unread badge or a
 * pin. What badges and icons show is also gathered as words in an unseen text.
 */
import { firstWord, plural, shortTime } from '#common/format';
import type { Chat, Topic } from '#common/types';
import { topicTile } from '#components/topictile';
import { isTopicMuted } from '#core/chats/muting';
import { previewText } from '#core/messages/preview';
import { isMe } from '#core/state';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';

function preview({ last_message: last }: Topic): Html {
  if (!last) return html`<span class="preview dim">Нет сообщений</span>`;
  const { sender, type } = last;
  // Stays falsy for system messages and those without a sender, so the preview then has no name in
  // front.
  const from = sender && type !== 'system' && (isMe(sender) ? 'Вы' : firstWord(sender.name));
  return html`<span class="preview">${from && html`<b>${from}: </b>`}${previewText(last)}</span>`;
}

/** The row of a topic. `current`: its conversation is open beside the list. */
export function topicRow(chat: Chat, topic: Topic, current: boolean): Html {
  const { id, title, closed, general, pinned, unread = 0, last_message: last } = topic;
  const muted = isTopicMuted(chat, id);
  // The badge is hidden from screen readers, so its count is repeated here. Two unread messages in
  // a muted topic give "2 непрочитанных сообщения, без звука".
  const words = [
    !!unread && plural(unread, 'непрочитанное сообщение', 'непрочитанных сообщения', 'непрочитанных сообщений'),
    closed && 'тема закрыта',
    muted && 'без звука',
    pinned && !general && 'закреплена',
  ];
  // Unread messages take the place of the pin: 999 is shown as it is, 1000 as "999+". A muted chat
  // dims the badge too, but the crossed bell stands only for a muted topic.
  return html`
    <button type="button" class="chat-item${current && ' current'}" data-id="${id}" ${current && html`aria-current="true"`}>
      ${topicTile(topic)}
      <span class="grow">
        <span class="line">
          <span class="title">${closed && icon('lock', 15)}<span class="name">${title}</span>${muted && icon('bellOff', 15)}</span>
          <span class="when">${shortTime(last?.created_at)}</span>
        </span>
        <span class="line">
          ${preview(topic)}
          ${unread ? html`<span class="badge${(muted || chat.muted) && ' muted'}" aria-hidden="true">${unread > 999 ? '999+' : unread}</span>` : pinned && !general && icon('pin', 17)}
        </span>
      </span>
      <span class="unseen">${words.filter(Boolean).join(', ')}</span>
    </button>`;
}

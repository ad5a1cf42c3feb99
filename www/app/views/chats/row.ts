/*
 * Builds the markup of one row in the chat list as nested pieces of html. The row puts a title
 * line with the state and time of the last message above a line with a preview and the counters.
 * Everything is read afresh from the chat, the shared state and the stored drafts, and nothing is
 * kept here, so a change shows only once the row is built again.
 */
import { firstWord, plural, shortTime } from '#common/format';
import type { Chat } from '#common/types';
import { lastOf } from '#core/chats/order';
import { typingText } from '#core/chats/typingtext';
import { ls } from '#core/ls';
import { previewText } from '#core/messages/preview';
import { peerOf } from '#core/people/presence';
import { isMe, state } from '#core/state';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { titleIcons, vb } from '#kit/names';
import { typingDots } from '#kit/people';
import { isUnlocked } from '#screens';

const KINDS: Partial<Record<Chat['type'], string>> = { group: 'Группа', channel: 'Канал' };

/**
 * One unlock opens all locked chats at once, since the check isn't given the chat.
 */
const closed = (chat: Chat): boolean => !!chat.locked && !isUnlocked();

function preview(chat: Chat): Html {
  // This stands before the other cases, so that neither a draft nor typing nor message text of a
  // closed chat gets into the markup.
  if (closed(chat)) return html`<span class="preview dim">Защищено паролем</span>`;
  const typing = typingText(chat.id);
  if (typing) return html`<span class="preview"><span class="typing">${typingDots}${typing}</span></span>`;
  // The draft of the open chat is left out, so its row goes on to the last message.
  const draft = chat.id !== state.openChat && ls.text(`draft_${chat.id}`);
  if (draft) {
    // A secret chat's draft shows the same words as an encrypted message, never its own text.
    const words = chat.secret ? previewText({ type: 'enc' }) : draft.slice(0, 80);
    return html`<span class="preview"><span class="draft">Черновик: </span>${words}</span>`;
  }
  const message = lastOf(chat);
  if (!message) {
    // `server` wins over the type. Types that KINDS lacks, such as private, end at «Нет
    // сообщений».
    const kind = chat.server ? 'Сервер' : KINDS[chat.type];
    return html`<span class="preview dim">${kind ?? 'Нет сообщений'}</span>`;
  }
  let from = '';
  if (message.sender && message.type !== 'system') {
    // Names of others appear only in groups.
    if (isMe(message.sender)) from = chat.saved ? '' : 'Вы';
    else if (chat.type === 'group') from = firstWord(message.sender.name);
  }
  return html`<span class="preview">${from && html`<b>${from}: </b>`}${previewText(message.__enc ? { type: 'enc' } : message)}</span>`;
}

/** The state of the last message: a clock while it is being sent, read marks only in private chats. */
function ticks(chat: Chat): Html | false {
  const message = lastOf(chat);
  if (message?.pending) return icon('clock', 17);
  if (!message || !isMe(message.sender) || chat.type !== 'private' || chat.saved) return false;
  // Read marks compare ids: with `peer_read_id` 120, message 118 counts as read and 121 doesn't.
  const read = (chat.peer_read_id ?? 0) >= (message.id ?? 0);
  return icon(read ? 'checks' : 'check', 17, read ? 'tick' : '');
}

function counters(chat: Chat): Html {
  const unread = chat.unread ?? 0;
  // 999 is still shown as it is; 1000 becomes «999+».
  const count = unread > 999 ? '999+' : unread;
  // The pin gives way to the badge and comes back when nothing is unread.
  const end = unread
    ? html`<span class="badge${chat.muted && ' muted'}" aria-hidden="true">${count}</span>`
    : !!chat.pinned && icon('pin', 17);
  return html`${!!chat.mentions && html`<span class="badge" title="Вас упомянули" aria-hidden="true">@</span>`}${end}`;
}

/** The icons of a row in words, for screen readers. */
function inWords(chat: Chat): string {
  const { unread, mentions, muted, pinned } = chat;
  const facts = [
    !!lastOf(chat)?.pending && 'отправляется',
    !!unread && plural(unread, 'непрочитанное сообщение', 'непрочитанных сообщения', 'непрочитанных сообщений'),
    !!mentions && 'вас упомянули',
    !!muted && 'без звука',
    !!pinned && 'закреплён',
  ];
  return facts.filter(Boolean).join(', ');
}

/**
 * The row of a chat. It has no listeners of its own: the list has. The markup has no spaces between elements, since
 * text nodes would double what the browser has to build for every new message.
 */
export function chatRow(chat: Chat): Html {
  // Without a peer, the avatar and `vb` take the chat itself.
  const peer = chat.type === 'private' || chat.type === 'secret' ? peerOf(chat) : null;
  const signs = html`${chat.secret && icon('lock', 14)}${chat.locked && icon('lockFill', 13)}${titleIcons(chat)}`;
  const name = html`<span class="name">${chat.title}</span>${vb(peer ?? chat)}${chat.muted && icon('bellOff', 15)}`;
  const title = html`<span class="title${chat.secret && ' secret'}">${signs}${name}</span>`;
  const when = html`<span class="when">${ticks(chat)}${shortTime(lastOf(chat)?.created_at)}</span>`;
  const lines = html`<span class="line">${title}${when}</span><span class="line">${preview(chat)}${counters(chat)}</span>`;
  const words = inWords(chat);
  // `data-id` leads from the row back to its chat; the search looks it up on a long press.
  return html`<button class="chat-item${chat.id === state.openChat && ' current'}" data-id="${chat.id}">${avatar(peer ?? chat, 58, { online: peer?.online })}<span class="grow">${lines}</span>${words && html`<span class="unseen">${words}</span>`}</button>`;
}

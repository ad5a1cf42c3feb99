import { LINE_KEPT } from '#common/limits';
import './ring.css';
import type { Chat } from '#common/types';
import { badge, card, face } from '#components/newscard';
import { bus } from '#core/bus';
import { maskOf } from '#core/messages/preview';
import { banner } from '#kit/banner';
import { html } from '#kit/html';
import { ensureUnlocked } from '#screens';
import { joinGroupCall } from './join';

/** Asks the host of a running stream whether to go on, after their page was reloaded. The stream waits for them for a while. */
export function tellHost(chat: Chat): void {
  const life = new AbortController();
  const goOn = async () => {
    if (await ensureUnlocked(chat)) await joinGroupCall(chat, true, 'stream');
  };
  const [picture, title] = maskOf(chat) ? [badge('🔒'), 'Прямой эфир'] : [face(chat), chat.title];
  const content = html`
    <button class="ring-news">${card(picture, '🔴 Вы в эфире', title)}</button>
    <button class="btn primary small">Вернуться</button>`;
  const hide = banner(content, () => void goOn(), { lasts: LINE_KEPT, asks: true, onGone: () => life.abort() });
  bus.on('ws:gcall:state', ({ chat_id, state }) => chat_id === chat.id && !state && hide(), life);
  bus.on('gcall:changed', hide, life);
}

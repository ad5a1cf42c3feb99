/*
 * Shows the hidden chats on a page of their own, once the code has been accepted. The service
 * returns these chats in exchange for the code; they are put into the shared state, and the page
 * draws from there. Later changes arrive through the `chats` event, and `chatlock:shut` closes the
 * page when the chats are locked again.
 */
import type { Chat } from '#common/types';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { upsertChat } from '#core/chats/chats';
import { sortedChats } from '#core/chats/order';
import { faceOf } from '#core/people/presence';
import { state } from '#core/state';
import { onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { each, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { closePanels } from '#kit/overlays';
import { page } from '#kit/pages';
import { actionSheet } from '#kit/sheet';
import { openChat } from '#screens';
import { askChatsCode } from './pad';
import { setProtection } from './protect';
import './chatlock.css';

/**
 * Chat types without an entry are labelled as private chats. The label appears only when nothing
 * is unread: with 3 unread messages the row shows that number instead.
 */
const KINDS: Partial<Record<Chat['type'], string>> = { group: 'Группа', channel: 'Канал' };

const row = (chat: Chat): Html => html`
  <div class="item" data-id="${chat.id}">
    <button type="button" class="item-main" data-act="open">
      ${avatar(faceOf(chat), 44)}
      <span class="grow"><span class="name">${chat.title}</span><small>${chat.unread ? `${chat.unread} непрочит.` : (KINDS[chat.type] ?? 'Личный чат')}</small></span>
    </button>
    <button type="button" class="icon-btn" data-act="more" aria-label="Ещё: ${chat.title}">${icon('more')}</button>
  </div>`;

const hiddenChats = (): Chat[] => [...sortedChats(false, true), ...sortedChats(true, true)].filter(({ hidden }) => hidden);

/**
 * Reads the state anew on each call, so a chat that is no longer hidden disappears with the next
 * redraw.
 */
const content = (): Html => {
  const chats = hiddenChats();
  if (!chats.length)
    return html`<div class="empty">${icon('eyeOff', 48)}<p>Скрытых чатов нет. Скрыть чат: откройте его → ⋮ → «Скрыть чат».</p></div>`;
  return html`
    <p class="note lock-note">Скрытые чаты не показываются в общем списке и в поиске. Уведомления из них приходят без имени и текста.</p>
    <div class="list">${each(chats, row)}</div>`;
};

/** Asks for the code and lists the hidden chats. */
export async function openHiddenChats(): Promise<void> {
  // The code stays in this function while the page is open, because taking a chat off the list
  // needs it again.
  const pin = await askChatsCode({ title: 'Скрытые чаты', text: 'Введите код для чатов' });
  if (!pin) return;
  try {
    // Must finish before the page is drawn, since `content` sees only chats in the state. If the
    // request fails, no page opens.
    for (const chat of await api.post<Chat[]>('/api/chatlock/hidden', { pin })) upsertChat(chat);
  } catch (error) {
    return showError(error);
  }
  const body = h(html`<div class="page-body"></div>`);
  const { signal, close } = page({ title: 'Скрытые чаты', body });
  const draw = () => fill(body, content());
  // Finds the chat through the id on the surrounding row. The result is undefined if the state no
  // longer has it.
  const chatAt = (element: HTMLElement) => state.chats.get(Number(element.closest<HTMLElement>('[data-id]')?.dataset.id));

  onActs(body, {
    open: (element) => openChat(chatAt(element)?.id ?? 0),
    async more(element) {
      const chat = chatAt(element);
      // Stays falsy if the chat is gone or the sheet was closed without a choice.
      const back = chat && (await actionSheet([{ label: 'Вернуть в общий список', icon: 'eye' }], chat.title));
      // Passes the code from the start, so the user isn't asked a second time.
      if (back) await setProtection(chat, 'hidden', false, pin).catch(showError);
    },
  });
  bus.on('chats', draw, { signal });
  // `relock` triggers this. Open panels are closed along with the page, so that none of them
  // remains above it.
  const shut = () => {
    closePanels();
    close();
  };
  bus.on('chatlock:shut', shut, { signal });
  draw();
}

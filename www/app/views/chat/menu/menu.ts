import { shareToChats } from '#components/pickers';
import { mediaUrl } from '#core/address';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { findMessage } from '#core/loaded';
import { previewText } from '#core/preview';
import { SITE } from '#core/servers';
import { isMe, state } from '#core/state';
import type { Message, MessageType } from '#core/types';
import { showError } from '#kit/actions';
import { copyText } from '#kit/clipboard';
import { REACTIONS } from '#kit/emoji';
import { $, fill, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { saveFile } from '#kit/outside';
import { appRoot, openPanel } from '#kit/overlays';
import { scale } from '#kit/scale';
import {
  addToMusic,
  addToStickers,
  isReady,
  moveToFolder,
  muteMember,
  openMessageComments,
  pickQuote,
  privateReply,
  remindAbout,
  reportSheet,
  repost,
  saveGif,
  transcribe,
  translateInto,
} from '#screens';
import { setEdit, setReply } from '../composer/replybar';
import { react } from '../list/react';
import type { ChatView } from '../view';
import { isDocument, mayOpen, openDoc } from './acts';
import { deleteDialog } from './delete';
import { showReaders } from './readers';
import { canForward, forward, startSelect } from './select';

interface Entry {
  label: string;
  icon: IconName;
  run: () => unknown;
  danger?: boolean;
}

const EDITABLE: MessageType[] = ['text', 'image', 'video', 'album', 'file', 'voice'];
const SAVABLE: MessageType[] = ['image', 'video', 'file', 'voice', 'gif', 'videonote'];

/** What can be done with this message in this chat, in the order of the menu. */
export function menuEntries(view: ChatView, message: Message): Entry[] {
  const { chat, canPost, isChannel, isAdmin } = view;
  const { id, type, text, sender, __enc: secret, price = 0 } = message;
  const media = message.media ?? {};
  const own = isMe(sender);
  const group = chat.type === 'group';
  const pinned = chat.pinned_message?.id === id;
  const entry = (when: unknown, label: string, name: IconName, run: () => unknown, danger = false): Entry | false =>
    !!when && { label, icon: name, run, danger };
  /** For what belongs to a screen that may still be to come. */
  const later = (opener: object, when: unknown, label: string, name: IconName, run: () => unknown, danger = false) =>
    entry(when && isReady(opener), label, name, run, danger);

  const entries = [
    entry(canPost, 'Ответить', 'reply', () => setReply(view, message)),
    later(pickQuote, canPost && text && id && !secret, 'Цитировать', 'quote', async () => {
      const quote = await pickQuote(message);
      if (quote) setReply(view, message, quote);
    }),
    later(privateReply, group && !own && sender && !sender.is_bot, 'Ответить лично', 'user', () =>
      privateReply({ user: sender!, text: text || previewText(message), from: chat.title }),
    ),
    later(translateInto, text && !secret && type !== 'giveaway', 'Перевести', 'globe', () => translateInto(message)),
    later(transcribe, (type === 'voice' || type === 'videonote') && id && !secret, 'Расшифровать в текст', 'textSize', () =>
      transcribe(message),
    ),
    later(addToMusic, type === 'audio' && id && !secret, 'В мою музыку', 'music', () => addToMusic(message)),
    entry(text, 'Копировать', 'copy', () => copyText(text!)),
    later(remindAbout, id, 'Напомнить', 'clock', () => remindAbout(message)),
    entry(canForward(message), 'Переслать', 'forward', () => shareToChats((target) => forward([message], target.id))),
    entry(view.canPin && id, pinned ? 'Открепить' : 'Закрепить', 'pin', () =>
      api.post(`/api/chats/${chat.id}/pin`, { message_id: pinned ? null : id }),
    ),
    entry(own && EDITABLE.includes(type) && !media.once && !secret, 'Изменить', 'edit', () => setEdit(view, message)),
    later(saveGif, type === 'gif' && !secret, 'Сохранить GIF', 'bookmark', () => saveGif(media)),
    later(addToStickers, (type === 'image' || type === 'sticker') && media.url && !secret, 'Добавить в стикеры', 'sticker', () =>
      addToStickers(media.url!),
    ),
    entry(type === 'file' && media.url && isDocument(message), 'Открыть в редакторе', 'edit', async () => {
      if (await mayOpen(message)) openDoc(view, message);
    }),
    entry(SAVABLE.includes(type) && media.url && !media.once, 'Сохранить', 'download', async () => {
      if (await mayOpen(message)) void saveFile(mediaUrl(media.url), media.name);
    }),
    entry(own && group && id, 'Кто прочитал', 'checks', () => showReaders(message)),
    later(moveToFolder, chat.saved && id, message.saved_folder ? 'Сменить папку' : 'В папку…', 'folder', () => moveToFolder(message)),
    later(repost, isChannel && id, 'Репост в ленту', 'share', () => repost(message)),
    entry(isChannel && chat.username && id && !(price > 0), 'Копировать ссылку', 'link', () => copyText(`${SITE}/@${chat.username}/${id}`)),
    later(openMessageComments, isChannel && id, 'Комментарии', 'comment', () => openMessageComments(message, chat)),
    later(muteMember, isAdmin && group && !own && sender, 'Ограничить участника', 'block', () => muteMember(chat, sender!)),
    later(reportSheet, !own && id && !secret, 'Пожаловаться', 'flag', () => reportSheet('message', id!), true),
    entry(id, 'Выбрать', 'checks', () => startSelect(view, id!)),
    entry(id, 'Удалить', 'trash', () => deleteDialog(view, [message]), true),
  ];
  return entries.filter((item) => item !== false);
}

/** The bubble rises out of the conversation, with reactions above it and what can be done below. */
export function contextMenu(view: ChatView, message: Message): void {
  const { id } = message;
  const bubbleNow = () => view.row(id as number)?.querySelector<HTMLElement>('.bubble');
  const bubble = id && bubbleNow();
  if (!bubble) return;
  const mine = (emoji: string) => message.reactions?.some((given) => given.emoji === emoji && given.users.includes(state.me?.id ?? 0));
  const own = !!bubble.closest('.out');
  const panel = h(html`
    <div class="msg-menu${own && ' out'}" aria-label="Действия с сообщением">
      ${view.chat.member && html`<div class="quick-reacts">${REACTIONS.map((emoji, i) => html`<button class="${mine(emoji) && 'on'}" style="--i:${i}" data-emoji="${emoji}">${emoji}</button>`)}</div>`}
      <div class="msg-copy" data-theme="${document.documentElement.dataset.theme}" style="${view.el.getAttribute('style') ?? ''}"></div>
      <div class="ctx-menu">${menuEntries(view, message).map((item) => html`<button class="${item.danger && 'danger'}">${icon(item.icon, 21)}${item.label}</button>`)}</div>
    </div>`);

  const lift = () => {
    const shown = bubbleNow();
    if (!shown) return;
    const copy = shown.cloneNode(true) as HTMLElement;
    copy.inert = true;
    // The exact width: with a rounded one the words might break elsewhere.
    copy.style.width = getComputedStyle(shown).width;
    copy.style.opacity = '';
    fill($('.msg-copy', panel)!, copy);
    // Out of sight, but still there for the focus to come back to.
    shown.style.opacity = '0';
  };
  const box = bubble.getBoundingClientRect();
  lift();
  const { close, signal } = openPanel(panel, { leave: 250, onGone: () => bubbleNow()?.style.removeProperty('opacity') });
  settle(panel, box, own);

  // The message may change or go while one reads the menu.
  const follow = (change: { id: number | null }) => change.id === id && lift();
  bus.on('msg:edit', follow, { signal });
  bus.on('msg:reactions', follow, { signal });
  bus.on('msg:delete', (gone) => gone.id === id && close(), { signal });
  view.signal.addEventListener('abort', close, { signal });

  panel.addEventListener('click', (event) => {
    const button = (event.target as Element).closest<HTMLElement>('button');
    if (!button) return event.target === panel ? close() : undefined;
    close();
    const { emoji } = button.dataset;
    if (emoji) return void react(view, message, emoji, true);
    const entry = menuEntries(view, findMessage(view.id, id) ?? message).find(({ label }) => label === button.textContent);
    Promise.resolve(entry?.run()).catch(showError);
  });
}

/** Puts the copy where the bubble stands, as far as the whole column fits into the window. */
function settle(panel: HTMLElement, bubble: DOMRect, own: boolean): void {
  const root = appRoot().getBoundingClientRect();
  const size = scale();
  const strip = $('.quick-reacts', panel)?.offsetHeight ?? 0;
  const wanted = (bubble.top - root.top) / size - strip - 8;
  const lowest = appRoot().offsetHeight - panel.offsetHeight - 12;
  panel.style.top = `${Math.max(12, Math.min(wanted, lowest))}px`;
  if (!own) panel.style.setProperty('--x', `${Math.max(0, (bubble.left - root.left) / size - 10)}px`);
  else panel.style.setProperty('--x', `${Math.max(0, (root.right - bubble.right) / size - 10)}px`);
}

import { bus } from '#core/bus';
import { findMessage } from '#core/loaded';
import { state } from '#core/state';
import type { Message } from '#core/types';
import { REACTIONS } from '#kit/emoji';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { appRoot, openPanel } from '#kit/overlays';
import { scale } from '#kit/scale';
import { type Choice, choicesOf, gather } from '../feature';
import { react } from '../list/react';
import type { ChatView } from '../view';

const ORDER =
  'reply quote privateReply translate transcribe addToMusic copy remind forward pin edit saveGif addToStickers openDocument save readers ' +
  'folder repost link comments restrict report select delete';

/** What can be done with this message in this chat, in the order of the menu. */
export const messageChoices = (view: ChatView, message: Message): Choice[] => choicesOf(gather('messageMenu'), ORDER, view, message);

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
      <div class="ctx-menu">${messageChoices(view, message).map(
        (choice) =>
          html`<button class="${choice.danger && 'danger'}" data-key="${choice.key}">${icon(choice.icon, 21)}${choice.label}</button>`,
      )}</div>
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
    const { emoji, key } = button.dataset;
    if (emoji) return void react(view, message, emoji, true);
    const choice = messageChoices(view, findMessage(view.id, id) ?? message).find((one) => one.key === key);
    void choice?.run();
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

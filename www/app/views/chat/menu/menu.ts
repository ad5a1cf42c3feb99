import type { Message } from '#common/types';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { REACTIONS } from '#kit/emoji';
import { $, $$, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { animate } from '#kit/motion';
import { appRoot } from '#kit/overlays';
import { openPanel } from '#kit/panel';
import { scale } from '#kit/scale';
import { type Choice, choicesOf, gather } from '../feature';
import { react } from '../list/react';
import type { ChatView } from '../view';
import { askAhead } from './delete';

const ORDER =
  'reply quote privateReply translate transcribe addToMusic copy remind forward pin edit saveGif addToStickers openDocument save readers ' +
  'folder repost link comments restrict report select delete';

export const messageChoices = (view: ChatView, message: Message): Choice[] => choicesOf(gather('messageMenu'), ORDER, view, message);

/** How long (ms) the bubble moves to its place in the menu, and back. */
const WAY = 220;

/** Opens the menu of a message: its bubble moves to the front, with reactions above and actions below. */
export function contextMenu(view: ChatView, message: Message): void {
  const { id } = message;
  const bubbleNow = () => view.row(id as number)?.querySelector<HTMLElement>('.bubble');
  const bubble = id && bubbleNow();
  if (!bubble) return;
  const mine = (emoji: string) => message.reactions?.some((given) => given.emoji === emoji && given.users.includes(state.me?.id ?? 0));
  const own = !!bubble.closest('.out');
  const root = document.documentElement;
  const panel = h(html`
    <div class="msg-menu${own && ' out'}" aria-label="Действия с сообщением">
      ${view.chat.member && html`<div class="quick-reacts">${REACTIONS.map((emoji, i) => html`<button class="${mine(emoji) && 'on'}" style="--i:${i}" data-emoji="${emoji}">${emoji}</button>`)}</div>`}
      <div class="msg-copy" data-theme="${root.dataset.theme}" style="${root.getAttribute('style')};${view.el.getAttribute('style') ?? ''}"></div>
      <div class="ctx-menu">${messageChoices(view, message).map(
        (choice) =>
          html`<button class="${choice.danger && 'danger'}" data-key="${choice.key}">${icon(choice.icon, 21)}${choice.label}</button>`,
      )}</div>
    </div>`);
  const copy = $('.msg-copy', panel)!;

  const lift = () => {
    const shown = bubbleNow();
    if (!shown) return;
    fill(copy, copyOf(shown));
    // `opacity`, not `visibility`: the focus has to come back to the bubble.
    shown.style.opacity = '0';
  };
  /** Moves the copy between the bubble's place and its own, so that it looks like the bubble itself. */
  const travel = (back = false) => {
    const shown = bubbleNow();
    if (!shown) return animate(copy, { opacity: 0 }, { duration: WAY, fill: 'forwards' });
    const [from, to] = [shown, copy].map((element) => element.getBoundingClientRect());
    const there = `translate(${(from.left - to.left) / scale()}px, ${(from.top - to.top) / scale()}px)`;
    animate(copy, { transform: back ? ['none', there] : [there, 'none'] }, { duration: WAY, fill: back ? 'forwards' : 'none' });
  };
  const box = bubble.getBoundingClientRect();
  lift();
  const { close, signal } = openPanel(panel, {
    leave: WAY + 30,
    onClose: () => travel(true),
    onGone: () => bubbleNow()?.style.removeProperty('opacity'),
  });
  settle(panel, box, own);
  travel();
  askAhead(id);
  moveByKeys(panel);

  // The message may be changed or deleted while its menu is open.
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
    const choice = messageChoices(view, view.message(id) ?? message).find((one) => one.key === key);
    void choice?.run();
  });
}

/** A copy of the bubble that looks the same outside its row. */
function copyOf(bubble: HTMLElement): HTMLElement {
  const copy = bubble.cloneNode(true) as HTMLElement;
  const look = getComputedStyle(bubble);
  copy.inert = true;
  // The exact width with its fractions: rounded down, lines would break elsewhere.
  copy.style.width = look.width;
  copy.style.borderRadius = look.borderRadius;
  copy.style.opacity = '';
  if (!bubble.closest('.first')) for (const name of $$('.m-sender, .m-head.by', copy)) name.remove();
  return copy;
}

/** Puts the copy over the bubble, or as close as the menu fits into the window. */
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

/** Up and down move through the actions, left and right through the reactions. Each group is one stop for Tab. */
function moveByKeys(panel: HTMLElement): void {
  const [reactions, choices] = ['.quick-reacts', '.ctx-menu'].map((group) => $$(`${group} > button`, panel));
  const go = (group: HTMLElement[], to: HTMLElement | undefined) => {
    for (const button of group) button.tabIndex = button === to ? 0 : -1;
  };
  go(reactions, reactions[0]);
  go(choices, choices[0]);
  const KEYS: Record<string, [group: HTMLElement[], step: number]> = {
    ArrowUp: [choices, -1],
    ArrowDown: [choices, 1],
    ArrowLeft: [reactions, -1],
    ArrowRight: [reactions, 1],
  };
  panel.addEventListener('keydown', (event) => {
    const [group, step] = KEYS[event.key] ?? [[], 0];
    if (!group.length) return;
    const at = group.indexOf(document.activeElement as HTMLElement);
    const to = at < 0 ? group.at(step > 0 ? 0 : -1) : group[(at + step + group.length) % group.length];
    go(group, to);
    to?.focus();
    event.preventDefault();
  });
}

import { firstWord } from '#common/format';
import type { Chat } from '#common/types';
import { perFrame } from '#core/async';
import { bus } from '#core/bus';
import { compareChats, isListed } from '#core/chats/order';
import { peerOf } from '#core/people/presence';
import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { $$, each, fill, html } from '#kit/html';
import { animate } from '#kit/motion';
import { keepStill } from '#kit/steady';
import { rollSideways } from '#kit/strip';
import { openChat } from '#screens';

const MOST = 15;

const isOnline = (chat: Chat): boolean => {
  const peer = chat.type === 'private' && !chat.saved && isListed(chat) ? peerOf(chat) : null;
  return !!peer?.online && !peer.is_bot;
};

/** Draws the contacts who are online above the list, for quick access. */
export function onlineStrip(root: HTMLElement): void {
  let drawn = '';
  /** Whether there were chats below that somebody may be about to tap. */
  let listed = false;
  /** Whether removing the strip would move the chats on screen: the tab isn't scrolled far enough to make up for it. */
  const holdsRows = () => root.checkVisibility({ visibilityProperty: true }) && root.closest('.tab')!.scrollTop < root.offsetHeight;

  const draw = (seen = true) => {
    const aimed = seen && listed;
    listed = state.chatsLoaded;
    const online = [...state.chats.values()]
      .filter(isOnline)
      .sort(compareChats)
      .slice(0, MOST)
      .map((chat) => ({ id: chat.id, peer: peerOf(chat)! }));
    const key = online.map(({ id, peer }) => `${id}:${peer.avatar}:${peer.avatar_video}:${peer.frame}:${peer.name}`).join(',');
    if (key === drawn) return;
    const first = !drawn;
    if (!online.length && aimed && holdsRows()) {
      // The last contact went offline while the user was about to tap a chat. The strip stays empty for now, so that no row
      // moves under the finger.
      for (const person of $$('.avatar', root)) person.classList.remove('online');
      drawn = 'left';
      return;
    }
    drawn = key;
    const change = () => {
      root.hidden = !online.length;
      fill(
        root,
        html`${each(
          online,
          ({ id, peer }) =>
            html`<button data-id="${id}">${avatar(peer, 54, { online: true })}<span class="name">${firstWord(peer.name)}</span></button>`,
        )}`,
      );
    };
    if (!aimed || root.hidden === !online.length) change();
    else keepStill([root.nextElementSibling], change);
    if (!first) return;
    [...root.children].forEach((el, i) => {
      animate(el, [{ opacity: 0, transform: 'scale(.8)' }, {}], { duration: 220, delay: i * 40, fill: 'backwards' });
    });
  };

  rollSideways(root);
  root.onclick = (event) => {
    const id = (event.target as Element).closest('button')?.dataset.id;
    if (id) void openChat(Number(id));
  };
  const soon = perFrame(() => draw());
  // Groups and channels change often, and nobody in the strip depends on them.
  bus.on('chats', (id) => {
    const chat = id === undefined ? undefined : state.chats.get(id);
    if (!chat || chat.type === 'private') soon();
  });
  bus.on('presence', soon);
  bus.on('tab:show', () => draw(false));
  draw(false);
}

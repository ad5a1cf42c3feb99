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

/** Whether the chat is one with a person who is online. */
const isOnline = (chat: Chat): boolean => {
  const peer = chat.type === 'private' && !chat.saved && isListed(chat) ? peerOf(chat) : null;
  return !!peer?.online && !peer.is_bot;
};

/** The people who are online now, each a tap away. */
export function onlineStrip(root: HTMLElement): void {
  let drawn = '';
  /** Whether the chats would move up without it: the page can't scroll back by its height. */
  const holdsRows = () => root.checkVisibility({ visibilityProperty: true }) && root.closest('.tab')!.scrollTop < root.offsetHeight;

  const draw = (aimed = true) => {
    const online = [...state.chats.values()]
      .filter(isOnline)
      .sort(compareChats)
      .slice(0, MOST)
      .map((chat) => ({ id: chat.id, peer: peerOf(chat)! }));
    const key = online.map(({ id, peer }) => `${id}:${peer.avatar}:${peer.avatar_video}:${peer.frame}:${peer.name}`).join(',');
    if (key === drawn) return;
    const first = !drawn;
    if (!online.length && aimed && holdsRows()) {
      // Its place goes once no finger can be aimed at the chats beneath it.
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
  // Only changes of private chats matter: nobody in the strip has to do with groups and channels.
  bus.on('chats', (id) => {
    const chat = id === undefined ? undefined : state.chats.get(id);
    if (!chat || chat.type === 'private') soon();
  });
  bus.on('presence', soon);
  bus.on('tab:show', () => draw(false));
  draw(false);
}

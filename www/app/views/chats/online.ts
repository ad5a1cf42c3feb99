import { perFrame } from '#core/async';
import { bus } from '#core/bus';
import { peerOf, sortedChats } from '#core/chats';
import { firstWord } from '#core/format';
import { avatar } from '#kit/avatar';
import { fill, html } from '#kit/html';
import { openChat } from '#screens';

const MOST = 15;

/** The people who are online now, each a tap away. */
export function onlineStrip(root: HTMLElement): void {
  let drawn = '';

  const draw = () => {
    const online = sortedChats()
      .filter((chat) => chat.type === 'private' && !chat.saved)
      .map((chat) => ({ id: chat.id, peer: peerOf(chat) }))
      .filter(({ peer }) => peer?.online && !peer.is_bot)
      .slice(0, MOST);
    const key = online.map(({ id, peer }) => `${id}:${peer?.avatar}:${peer?.name}`).join(',');
    if (key === drawn) return;
    const first = !drawn;
    drawn = key;
    root.hidden = !online.length;
    fill(
      root,
      html`${online.map(
        ({ id, peer }) =>
          html`<button data-id="${id}">${avatar(peer!, 54, { online: true })}<span class="name">${firstWord(peer!.name)}</span></button>`,
      )}`,
    );
    if (!first) return;
    [...root.children].forEach((el, i) => {
      el.animate([{ opacity: 0, transform: 'scale(.8)' }, {}], { duration: 220, delay: i * 40, fill: 'backwards' });
    });
  };

  root.onclick = (event) => {
    const id = (event.target as Element).closest('button')?.dataset.id;
    if (id) void openChat(Number(id));
  };
  const soon = perFrame(draw);
  bus.on('chats', soon);
  bus.on('presence', soon);
  draw();
}

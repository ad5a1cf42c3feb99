import type { Chat } from '#common/types';
import { perFrame } from '#core/async';
import { bus } from '#core/bus';
import { sortedChats } from '#core/chats/order';
import { state } from '#core/state';
import { fill, html, none } from '#kit/html';
import { icon } from '#kit/icons';

const row = (archived: Chat[]) => {
  const unread = archived.reduce((sum, chat) => sum + (chat.unread ?? 0), 0);
  const titles = archived.slice(0, 4).map((chat) => html`<bdi>${chat.title}</bdi>`);
  return html`
    <button class="chat-item" data-act="archive">
      <span class="avatar g7" style="--sz:58px"><span class="av">${icon('archive', 26)}</span></span>
      <span class="grow">
        <span class="line"><span class="title"><span class="name">Архив</span></span></span>
        <span class="line">
          <span class="preview">${titles.map((title, i) => html`${i > 0 && ', '}${title}`)}</span>
          ${unread > 0 && html`<span class="badge muted">${unread}</span>`}
        </span>
      </span>
    </button>`;
};

/** Draws the archived chats as a single row above the list. The returned function redraws it. */
export function archiveRow(box: HTMLElement, hidden: () => boolean): () => void {
  let shown = new Set<number>();
  let markup = '';
  const draw = () => {
    const archived = hidden() ? [] : sortedChats(true);
    shown = new Set(archived.map(({ id }) => id));
    const drawing = archived.length ? row(archived) : none;
    if (drawing.toString() === markup) return;
    markup = drawing.toString();
    fill(box, drawing);
  };
  const soon = perFrame(draw);
  bus.on('chats', (id) => {
    // Every message changes a chat. The row depends only on archived chats and on those that it names.
    if (id === undefined || shown.has(id) || state.chats.get(id)?.archived) soon();
  });
  draw();
  return draw;
}

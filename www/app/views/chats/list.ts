import type { Chat } from '#common/types';
import { perFrame, withFrame } from '#core/async';
import { bus } from '#core/bus';
import { isListed } from '#core/chats/order';
import { state } from '#core/state';
import { fill, type Html, h, html, none } from '#kit/html';
import { LongList } from '#kit/longlist';
import { longPress } from '#kit/longpress';
import { animate } from '#kit/motion';
import { opens } from '#kit/opens';
import { openChat } from '#screens';
import { orderChats } from './order';
import { chatRow } from './row';

interface Options {
  archived?: boolean;
  /** Selects the chats to show; without it, all are shown. */
  accept?: (chat: Chat) => boolean;
  /** The element below the list: a placeholder when there are too few chats, otherwise null. */
  empty: (chats: Chat[]) => Html | null;
  signal?: AbortSignal;
}

/** The height of a row in the style sheet. */
const ROW = 76;

export const openMenu = opens(async () => (await import('./menu')).chatMenu);

const chatOf = (id: number): Chat => state.chats.get(id)!;

/** A list of chats that follows `state.chats`. When one chat changes, only its row is redrawn. */
export class ChatList {
  private ids: number[] = [];
  /** The chats that have changed since the last drawing; null when any may have. */
  private changed: Set<number> | null = null;
  private readonly rows: LongList<number>;
  private readonly below = h(html`<div></div>`);

  constructor(
    root: HTMLElement,
    private readonly options: Options,
  ) {
    const { signal } = options;
    const list = h(html`<div></div>`);
    // The placeholder rows move into the list, which replaces them when the chats arrive.
    list.append(...root.childNodes);
    root.append(list, this.below);
    this.rows = new LongList<number>(list, {
      key: (id) => id,
      row: (id) => chatRow(chatOf(id)),
      acts: { open: (id) => openChat(id) },
      height: ROW,
      signal,
    });
    const note = (id: number | undefined) => this.note(id);
    bus.on('chats', note, { signal });
    bus.on('typing', note, { signal });
    bus.on('presence', (userId) => this.notePerson(userId), { signal });
    const menuOf = (_event: Event, row: HTMLElement) => {
      const chat = chatOf(Number(row.dataset.id));
      if (chat) void openMenu(chat);
    };
    longPress(root, menuOf, { match: '.chat-item[data-id]', signal });
  }

  /** Draws the whole list at once. `entering`: the rows appear with an animation, after the user has chosen another folder. */
  redraw(entering = false): void {
    this.changed = null;
    this.draw();
    if (!entering) return;
    for (const row of this.rows.rows.slice(0, 12)) {
      animate(row, [{ opacity: 0.75, transform: 'translateY(4px)' }, {}], { duration: 180 });
    }
  }

  private note(id: number | undefined): void {
    if (id === undefined) this.changed = null;
    else this.changed?.add(id);
    // A single row is drawn at once: that costs less than an extra frame.
    if (this.changed) this.atOnce();
    else this.soon();
  }

  private notePerson(userId: number): void {
    for (const chat of state.chats.values()) if (chat.peer?.id === userId) this.note(chat.id);
  }

  private readonly soon = perFrame(() => this.draw());
  private readonly atOnce = withFrame(() => this.draw());

  private draw(): void {
    const { archived, accept, empty, signal } = this.options;
    if (!state.chatsLoaded || signal?.aborted) return;
    const shows = (chat: Chat) => isListed(chat, archived) && (!accept || accept(chat));
    const changed = this.changed ?? undefined;
    this.changed = new Set();
    this.ids = orderChats(shows, this.ids, changed);
    this.rows.show(this.ids, changed);
    fill(this.below, (this.ids.length < 2 && empty(this.ids.map(chatOf))) || none);
  }
}

import { perFrame } from '#core/async';
import { bus } from '#core/bus';
import { compareChats, isListed } from '#core/chatorder';
import { state } from '#core/state';
import type { Chat } from '#core/types';
import { type Html, h } from '#kit/html';
import { animate } from '#kit/motion';
import { longPress } from '#kit/touch';
import { openChat } from '#screens';
import { chatRow, renew } from './row';

interface Options {
  archived?: boolean;
  /** Which of the listed chats show; all when it is missing. */
  accept?: (chat: Chat) => boolean;
  /** What stands in place of an empty list. */
  empty: () => Html;
  /** What stands above the chats. */
  top?: () => Html | null;
  signal?: AbortSignal;
}

/** So many changed rows are drawn in a frame; with very many changes, the whole list is gone through. */
const CHANGES = 10;
const CLOSE = 100;

/** So many rows are there at least. The others come and go a part a frame with the place on screen: each row has its cost in every frame. */
const AT_ONCE = 40;
const PART = 10;
/** Where the user looks at an empty place already, time matters more. */
const HASTE = 25;
const NEAR = 4000;
const FAR = 8000;
/** The height of a row, as the style sheet has it. */
const ROW = 76;

/**
 * A list of chats that follows the state. A change of one chat touches the row of that chat and nothing else,
 * however many there are.
 */
export function chatList(root: HTMLElement, { archived = false, accept, empty, top, signal }: Options) {
  /** The drawn rows with their markup: a row is built again only when that differs. */
  const rows = new Map<number, { el: HTMLElement; markup: string }>();
  const dirty = new Set<number>();
  let all = true;
  /** The rows are the first ones of the list, and there are more. */
  let more = false;
  /** The end of the rows may have come near or gone far. */
  let moved = false;
  /** How many rows there were when that was last looked at. */
  let measured = 0;
  /** So many rows at the top are so far above the window that they have left the layout. */
  let above = 0;
  let head: HTMLElement | null = null;
  let headMarkup = '';

  const shows = (chat: Chat | undefined): chat is Chat => !!chat && isListed(chat, archived) && (!accept || accept(chat));
  const listed = (): Chat[] => [...state.chats.values()].filter(shows).sort(compareChats);

  function row(chat: Chat): HTMLElement {
    const markup = chatRow(chat);
    const text = markup.toString();
    const old = rows.get(chat.id);
    if (old?.markup === text) return old.el;
    const el = h(markup);
    if (!old) {
      rows.set(chat.id, { el, markup: text });
      return el;
    }
    renew(old.el, el);
    old.markup = text;
    return old.el;
  }

  function drop(id: number): void {
    rows.get(id)?.el.remove();
    rows.delete(id);
  }

  const idOf = (el: Element | null): number => Number((el as HTMLElement | null)?.dataset.id);
  const chatOf = (el: Element | null): Chat | undefined => state.chats.get(idOf(el));

  /** Puts a row where its chat belongs. Chats move up, so the place is near the top. Rows that still have to move don't count. */
  function place(chat: Chat, el: HTMLElement, moving: Set<number>): void {
    const order = (near: Element | null): number => {
      const other = near === el ? undefined : chatOf(near);
      return other && !moving.has(other.id) ? compareChats(chat, other) : 0;
    };
    const settled = !moving.size && el.parentElement === root;
    if (settled && order(el.previousElementSibling) >= 0 && order(el.nextElementSibling) <= 0) return;
    let at = head ? head.nextElementSibling : root.firstElementChild;
    while (at && order(at) >= 0) at = at.nextElementSibling;
    if (at === el.nextElementSibling && el.parentElement === root) return;
    const focused = document.activeElement === el;
    root.insertBefore(el, at);
    if (focused) el.focus({ preventScroll: true });
  }

  function drawHead(): void {
    const markup = top?.() ?? null;
    const text = markup?.toString() ?? '';
    if (text === headMarkup) return;
    headMarkup = text;
    head?.remove();
    head = markup && h(markup);
    if (head) root.prepend(head);
  }

  function measure(chats: Chat[]): void {
    more = rows.size < chats.length;
    // The scroll bar tells of the whole list.
    root.style.minHeight = more ? `${chats.length * ROW}px` : '';
  }

  /** Goes through the first rows, so many of them. */
  function drawFirst(count: number): void {
    const chats = listed();
    const first = chats.slice(0, count);
    const wanted = new Set(first.map((chat) => chat.id));
    for (const id of rows.keys()) if (!wanted.has(id)) drop(id);
    drawHead();
    if (!rows.size) root.replaceChildren(...(head ? [head] : []));
    if (!chats.length) root.append(h(empty()));
    let at: Element | null = head ? head.nextElementSibling : root.firstElementChild;
    for (const chat of first) {
      const old = rows.get(chat.id)?.el;
      const el = row(chat);
      // A row that was built again stands where the old one stood.
      if (old && old === at) at = el.nextElementSibling;
      else root.insertBefore(el, at);
    }
    measure(chats);
  }

  function drawMore(count: number): void {
    const chats = listed();
    root.append(...chats.slice(rows.size, rows.size + count).map(row));
    measure(chats);
  }

  function drawChanged(): void {
    // What stands above the list tells of chats that aren't in it.
    const beside = [...dirty].some((id) => !rows.has(id) || !shows(state.chats.get(id)));
    // What belongs behind the last row that stays may have others before it that aren't drawn yet.
    let last = root.lastElementChild;
    while (last && dirty.has(idOf(last))) last = last.previousElementSibling;
    const end = chatOf(last);
    for (const id of [...dirty].slice(0, CHANGES)) {
      dirty.delete(id);
      const chat = state.chats.get(id);
      if (shows(chat) && (!more || (end && compareChats(chat, end) < 0))) place(chat, row(chat), dirty);
      else drop(id);
    }
    if (beside) drawHead();
  }

  function drawLess(): void {
    const chats = listed();
    for (const { id } of chats.slice(rows.size - PART)) drop(id);
    measure(chats);
  }

  /** How far the rows reach below the window. */
  function reach(): number {
    // Hidden or unmoved rows are neither near nor far.
    if (!moved) return NEAR;
    measured = rows.size;
    const last = root.lastElementChild?.getBoundingClientRect();
    if (!last?.height) return NEAR;
    const gone = (-root.getBoundingClientRect().top - NEAR) / last.height;
    above = Math.max(0, Math.floor(gone / PART) * PART);
    return last.bottom - innerHeight;
  }

  /** Takes the rows far above out of the layout. Room stands for them, and they keep their places among the others. */
  function veil(): void {
    if (!above && !root.style.paddingTop) return;
    const drawn = [...root.children] as HTMLElement[];
    const gone = Math.min(above, Math.max(0, drawn.length - AT_ONCE));
    drawn.forEach((el, i) => {
      if (el.hidden !== i < gone) el.hidden = i < gone;
    });
    const room = gone ? `${gone * ROW}px` : '';
    if (root.style.paddingTop !== room) root.style.paddingTop = room;
  }

  function draw(count = Math.max(rows.size, AT_ONCE)): void {
    if (!state.chatsLoaded || signal?.aborted) return;
    const scrolled = moved;
    const below = reach();
    const grows = more && below < NEAR;
    const again = all || grows || below > FAR;
    if (!all && rows.size && dirty.size <= CLOSE) drawChanged();
    if (all || !rows.size || dirty.size > CLOSE) {
      drawFirst(count);
      dirty.clear();
    } else if (!dirty.size) {
      if (below > FAR) drawLess();
      else if (more && (grows || rows.size < AT_ONCE)) drawMore(below < 0 ? HASTE : PART);
    }
    veil();
    all = false;
    // Chats that come up from below push the others down.
    moved = (more && again) || rows.size > measured + PART;
    if (dirty.size || moved) soon();
    // Laid out here, between the frames, the rows cost the next one only their drawing.
    if (scrolled) void root.offsetHeight;
  }

  const soon = perFrame(() => draw());
  const touch = (id: number | undefined): void => {
    if (id === undefined) all = true;
    else dirty.add(id);
    soon();
  };

  bus.on('chats', touch, { signal });
  bus.on('typing', touch, { signal });
  bus.on(
    'presence',
    (userId) => {
      for (const chat of state.chats.values()) if (chat.peer?.id === userId) touch(chat.id);
    },
    { signal },
  );

  const onScroll = ({ target }: Event) => {
    if (!(target as Node).contains(root)) return;
    moved = true;
    soon();
  };
  document.addEventListener('scroll', onScroll, { capture: true, passive: true, signal });

  root.addEventListener('click', (event) => {
    const chat = chatOf((event.target as Element).closest('.chat-item'));
    if (chat) void openChat(chat.id);
  });
  longPress(
    root,
    (_event, target) => {
      const chat = chatOf(target);
      if (chat) void import('./menu').then(({ chatMenu }) => chatMenu(chat));
    },
    { match: '.chat-item[data-id]', signal },
  );

  return {
    /** Draws the whole list at once; with an entry animation when the user asked for another selection. */
    redraw(entering = false): void {
      all = true;
      draw(entering ? AT_ONCE : undefined);
      if (!entering) return;
      const shown = [...root.children].slice(0, 12);
      shown.forEach((el, i) => {
        animate(el, [{ opacity: 0, transform: 'translateY(8px)' }, {}], { duration: 220, delay: i * 30, fill: 'backwards' });
      });
    },
  };
}

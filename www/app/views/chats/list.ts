import { perFrame } from '#core/async';
import { bus } from '#core/bus';
import { compareChats, isListed } from '#core/chats';
import { state } from '#core/state';
import type { Chat } from '#core/types';
import { $, type Html, h } from '#kit/html';
import { animate } from '#kit/motion';
import { longPress } from '#kit/touch';
import { openChat } from '#screens';
import { chatRow } from './row';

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

/** With more changes at once, the whole list is gone through. */
const CLOSE = 30;

/** So many new rows come at once, the others a part a frame: a thousand chats must not keep the screen waiting. */
const AT_ONCE = 40;
const PART = 50;

/**
 * A list of chats that follows the state. A change of one chat touches the row of that chat and nothing else,
 * however many there are.
 */
export function chatList(root: HTMLElement, { archived = false, accept, empty, top, signal }: Options) {
  /** The drawn rows with their markup: a row is built again only when that differs. */
  const rows = new Map<number, { el: HTMLElement; markup: string }>();
  const dirty = new Set<number>();
  let all = true;
  let later: number[] = [];
  let head: HTMLElement | null = null;
  let headMarkup = '';

  const shows = (chat: Chat | undefined): chat is Chat => !!chat && isListed(chat, archived) && (!accept || accept(chat));

  function row(chat: Chat): HTMLElement {
    const markup = chatRow(chat);
    const text = markup.toString();
    const old = rows.get(chat.id);
    if (old?.markup === text) return old.el;
    const el = h(markup);
    rows.set(chat.id, { el, markup: text });
    if (old?.el.isConnected) {
      // A picture that has loaded must not flicker.
      const [before, after] = [$('.avatar', old.el), $('.avatar', el)];
      if (before && after?.isEqualNode(before)) after.replaceWith(before);
      if (document.activeElement === old.el) queueMicrotask(() => el.focus({ preventScroll: true }));
      old.el.replaceWith(el);
    }
    return el;
  }

  function drop(id: number): void {
    rows.get(id)?.el.remove();
    rows.delete(id);
  }

  const chatOf = (el: Element | null): Chat | undefined => state.chats.get(Number((el as HTMLElement | null)?.dataset.id));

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
    if (at !== el.nextElementSibling || el.parentElement !== root) root.insertBefore(el, at);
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

  function drawAll(): void {
    const chats = [...state.chats.values()].filter(shows).sort(compareChats);
    const wanted = new Set(chats.map((chat) => chat.id));
    for (const id of rows.keys()) if (!wanted.has(id)) drop(id);
    drawHead();
    if (!chats.length) {
      root.replaceChildren(...(head ? [head] : []), h(empty()));
      return;
    }
    if (!rows.size) root.replaceChildren(...(head ? [head] : []));
    let at: Element | null = head ? head.nextElementSibling : root.firstElementChild;
    let built = 0;
    later = [];
    for (const chat of chats) {
      const old = rows.get(chat.id)?.el;
      if (!old && ++built > AT_ONCE) {
        later.push(chat.id);
        continue;
      }
      const el = row(chat);
      // A row that was built again stands where the old one stood.
      if (old && old === at) at = el.nextElementSibling;
      else root.insertBefore(el, at);
    }
  }

  function drawLater(): void {
    for (const id of later.splice(0, PART)) {
      const chat = state.chats.get(id);
      if (rows.has(id) || !shows(chat)) continue;
      const el = row(chat);
      root.append(el);
      place(chat, el, dirty);
    }
  }

  function draw(): void {
    if (!state.chatsLoaded || signal?.aborted) return;
    if (all || !rows.size || dirty.size > CLOSE) drawAll();
    else {
      // What stands above the list tells of chats that aren't in it.
      const beside = [...dirty].some((id) => !rows.has(id) || !shows(state.chats.get(id)));
      for (const id of dirty) {
        dirty.delete(id);
        const chat = state.chats.get(id);
        if (shows(chat)) place(chat, row(chat), dirty);
        else drop(id);
      }
      if (beside) drawHead();
      if (!rows.size) drawAll();
      drawLater();
    }
    all = false;
    dirty.clear();
    if (later.length) soon();
  }

  const soon = perFrame(draw);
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
      draw();
      if (!entering) return;
      const shown = [...root.children].slice(0, 12);
      shown.forEach((el, i) => {
        animate(el, [{ opacity: 0, transform: 'translateY(8px)' }, {}], { duration: 220, delay: i * 30, fill: 'backwards' });
      });
    },
  };
}

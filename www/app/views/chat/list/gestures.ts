import { onActs } from '#kit/actions';
import { oneStop } from '#kit/arrows';
import { $$, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { longPress } from '#kit/longpress';
import { animate } from '#kit/motion';
import { opens } from '#kit/opens';
import { scale } from '#kit/scale';
import { haptic } from '#kit/touch';
import { setReply } from '../composer/replybar';
import { deleteDialog } from '../menu/delete';
import { toggleSel } from '../menu/select';
import type { ChatView } from '../view';
import { focusRow } from './focus';
import { toEnd } from './load';
import { react } from './react';
import { speakFocused, writerOf } from './spoken';
import { takeUnread } from './unread';

const HEART = '❤️';

/** A tap on these has an effect of its own and never counts towards a double tap. */
const OWN_TAPS = 'button, a, video, [data-act]:not(.m-text), .wave';

/** A swiped row moves `FARTHEST` pixels at most. Released beyond `REPLY`, it starts a reply. */
const FARTHEST = -90;
const REPLY = -60;

const openMenu = opens(async () => (await import('../menu/menu')).contextMenu);

/** Long press, double tap and swipe on messages. All listeners are on the list. */
export function attachGestures(view: ChatView): void {
  const { list, signal } = view;
  const endSwipe = attachSwipe(view);

  const ask = (target: Element) => {
    // The finger is still down and may slide on to the menu, which must not swipe the row as well.
    endSwipe();
    const message = view.messageOf(target);
    if (!message?.id) return;
    if (view.selection.on) toggleSel(view, message.id);
    else if (message.type === 'system') void deleteDialog(view, [message]);
    else void openMenu(view, message);
  };
  longPress(list, (_event, target) => ask(target), { match: '.msg[data-id] .bubble, .sys[data-id]', signal });
  onActs(list, { menu: ask }, { signal });
  attachKeys(view, ask);

  // While messages are being selected, links, pictures and buttons in them don't react. Only an upload can still be cancelled.
  list.addEventListener(
    'click',
    (event) => {
      const target = event.target as Element;
      if (!view.selection.on || target.closest('[data-act="cancel"]')) return;
      event.preventDefault();
      event.stopPropagation();
      const row = target.closest<HTMLElement>('[data-id]');
      if (row) toggleSel(view, Number(row.dataset.id));
    },
    { capture: true, signal },
  );

  let last = { id: 0, at: 0 };
  list.addEventListener(
    'click',
    (event) => {
      const target = event.target as Element;
      const message = target.closest('.bubble') && !target.closest(OWN_TAPS) ? view.messageOf(target) : undefined;
      if (!message?.id) return;
      const again = last.id === message.id && event.timeStamp - last.at < 300;
      last = again ? { id: 0, at: 0 } : { id: message.id, at: event.timeStamp };
      if (!again) return;
      getSelection()?.removeAllRanges();
      void react(view, message, HEART, true);
    },
    { signal },
  );
}

/**
 * Keyboard access: Tab leads to the first unread message, to the one that had the focus before, or to the last one in
 * sight. Arrow keys move between messages, and Enter opens the menu.
 */
function attachKeys(view: ChatView, ask: (target: Element) => void): void {
  const { list, signal } = view;
  const rows = () => $$(':scope > :is([data-id], [data-temp])', list);
  const go = (row: HTMLElement) => {
    focusRow(row);
    row.scrollIntoView({ block: 'nearest' });
  };
  const lastInSight = () => rows().findLast((row) => row.offsetTop <= (view.place.row?.offsetTop ?? 0));
  const isInSight = (row: HTMLElement) => {
    const { top, bottom } = view.scroller.getBoundingClientRect();
    const own = row.getBoundingClientRect();
    return own.bottom > top && own.top < bottom;
  };
  list.tabIndex = 0;
  list.role = 'group';
  list.ariaLabel = 'Сообщения';
  const bubbleOf = (target: EventTarget | null) => ((target as Element).matches('.bubble') ? (target as HTMLElement) : null);
  list.addEventListener(
    'focusin',
    ({ target }) => {
      // `tabIndex` 0 makes the list a stop on the way in. On Shift+Tab out of a message it would be a second, invisible stop.
      list.tabIndex = target === list ? 0 : -1;
      speakFocused(view);
    },
    { signal },
  );
  list.addEventListener(
    'focusout',
    ({ target, relatedTarget }) => {
      list.tabIndex = 0;
      const bubble = bubbleOf(target);
      const message = bubble && view.messageOf(bubble);
      if (message) bubble.ariaLabel = writerOf(view, message);
      if (!bubble?.contains(relatedTarget as Node | null)) bubble?.removeAttribute('tabindex');
    },
    { signal },
  );
  oneStop(list, {
    rows,
    go,
    enter: (last) => takeUnread(view) ?? (last && isInSight(last) ? last : lastInSight()),
    reach: async (end) => end && (await toEnd(view)),
    signal,
  });
  list.addEventListener(
    'keydown',
    (event) => {
      const at = event.target as HTMLElement;
      if (event.key !== 'Enter') return;
      if (at.matches('.bubble, .sys')) ask(at);
      else if (at.matches('.spoiler, .cmd')) at.click();
      else return;
      event.preventDefault();
    },
    { signal },
  );
}

/** Adds the swipe to reply. The returned function ends a running swipe. */
function attachSwipe(view: ChatView): () => void {
  const { list, signal } = view;
  let row: HTMLElement | null = null;
  let mark: HTMLElement | null = null;
  let start = { x: 0, y: 0 };
  let offset = 0;
  let felt = false;

  const end = (done: boolean) => {
    if (!row) return;
    const [moved, shown] = [row, mark];
    const message = done && offset < REPLY && view.canPost ? view.messageOf(row) : undefined;
    row = mark = null;
    if (!shown) return;
    moved.style.transform = '';
    animate(moved, [{ transform: `translateX(${offset}px)` }, {}], { duration: 350 });
    shown.remove();
    if (message) setReply(view, message);
  };

  list.addEventListener(
    'touchstart',
    (event) => {
      end(false);
      const at = event.target as Element;
      const target = at.closest<HTMLElement>('.msg[data-id]');
      if (!target || view.selection.on || event.touches.length > 1) return;
      // Code blocks with long lines scroll sideways with the same gesture.
      const code = at.closest('.code-block');
      if (code && code.scrollWidth > code.clientWidth) return;
      row = target;
      start = { x: event.touches[0].clientX, y: event.touches[0].clientY };
      offset = 0;
      felt = false;
    },
    { passive: true, signal },
  );
  list.addEventListener(
    'touchmove',
    (event) => {
      if (!row) return;
      const x = (event.touches[0].clientX - start.x) / scale();
      const y = (event.touches[0].clientY - start.y) / scale();
      if (!mark) {
        if (Math.abs(y) > 12) row = null;
        if (!row || Math.abs(x) <= 12) return;
        mark = h(html`<span class="swipe">${icon('reply', 18)}</span>`);
        row.append(mark);
      }
      offset = Math.max(FARTHEST, Math.min(0, x));
      const shown = Math.min(1, offset / REPLY);
      row.style.transform = `translateX(${offset}px)`;
      mark.style.opacity = String(shown);
      mark.style.transform = `translateX(${-offset}px) scale(${0.5 + 0.5 * shown})`;
      if (offset < REPLY && !felt) {
        felt = true;
        haptic(12);
      }
    },
    { passive: true, signal },
  );
  list.addEventListener('touchend', () => end(true), { signal });
  list.addEventListener('touchcancel', () => end(false), { signal });
  return () => end(false);
}

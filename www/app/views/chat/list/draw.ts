import { dayLabel } from '#common/format';
import type { Message } from '#common/types';
import { afterFrame } from '#core/async';
import { findMessage, keepMessages } from '#core/messages/loaded';
import { type UploadJob, uploadJobs } from '#core/net/uploadjobs';
import { isMe, state } from '#core/state';
import { $, $$, fill, type Html, h, html } from '#kit/html';
import { animate } from '#kit/motion';
import { paintProgress } from '../bubbles/upload';
import type { ChatView } from '../view';
import { keyAt, keyOf } from './drawn';
import { emptyState } from './empty';
import { swapRow } from './focus';
import { msgEl, rowHtml } from './row';
import { group } from './runs';

/** A list with more rows than `MOST` keeps `ROOM` rows on either side of the one being read. */
const MOST = 240;
const ROOM = 100;

/** So many rows are built in one frame: with more, a slow phone would drop frames. */
const STEP = 8;
/** So many rows go into an empty list at once. */
const WINDOW = 16;

/** Sorts pending copies behind all other messages, in the order in which they were sent. */
const rank = (key: number): number => (key < 0 ? 1e15 - key : key);

const dayOf = (time: number): string => new Date(time).toDateString();
const dayMark = (time: number): Html => html`<div class="day">${dayLabel(time)}</div>`;

/** A message as a text to compare. The sender's presence is left out, since no row shows it. */
const print = (message: Message): string =>
  JSON.stringify(message, (key, value) => (key === 'online' || key === 'last_seen' ? undefined : value));
const same = (a: Message | undefined, b: Message): boolean => a === b || (!!a && print(a) === print(b));

/** The loaded messages. A paid channel shows none after the subscription has ended. */
const messagesOf = ({ id, chat }: ChatView): Message[] => (chat.sub_price && !chat.member ? [] : (state.msgs.get(id) ?? []));

/** Draws the loaded messages. Rows of unchanged messages stay as they are. */
export const renderAll = (view: ChatView): void => renderMessages(view, messagesOf(view));

/**
 * Like `renderAll`, but spreads many new rows over several frames, beginning beside the existing rows or at the
 * `target`. Built at once, they would make scrolling stutter.
 */
export async function renderSteps(view: ChatView, target?: number): Promise<void> {
  while (!view.signal.aborted) {
    const messages = messagesOf(view);
    const isDrawn = (message: Message) => view.drawn.has(message);
    const step = view.drawn.size ? STEP : WINDOW;
    let [from, to] = [messages.findIndex(isDrawn), messages.findLastIndex(isDrawn) + 1];
    const at = target ? messages.findIndex(({ id }) => id === target) : -1;
    if (from < 0) from = to = at < 0 ? messages.length : at;
    // The list is about to scroll to the target, so all rows between it and the existing ones are built at once.
    else if (at >= 0) [from, to] = [Math.min(from, at), Math.max(to, at)];
    const part = messages.slice(Math.max(0, from - step), to + step);
    renderMessages(view, part);
    if (part.length === messages.length) return;
    await afterFrame();
  }
}

/** Lets the list scroll along with a new message at its end, if the user is close to it. */
export function followEnd(view: ChatView): void {
  const last = state.msgs.get(view.id)?.at(-1);
  if (last && !view.drawn.has(last)) view.place.followEnd();
}

/** Shows exactly these messages. Rows that exist are reused. */
export function renderMessages(view: ChatView, messages: Message[]): void {
  // The loaded messages were dropped and others are being fetched: until then the old rows stay, or the list would flash empty.
  if (view.drawn.size && !state.msgs.has(view.id)) return;
  const unread = view.unread.find(view);
  view.place.hold(() => {
    view.scroller.classList.toggle('bare', !messages.length);
    view.$('.older')!.hidden = !state.hasMore.get(view.id);
    if (messages.length) draw(view, messages);
    else clearRows(view, emptyState(view));
  });
  // The first unread message is known only once older ones have loaded. Its row is there by then and gets the line now.
  if (unread && !$('.unread-line', view.list)) redraw(view, unread);
  for (const job of uploadJobs.values()) showProgress(view, job);
}

/** Empties the list and shows `instead`. */
export function clearRows(view: ChatView, instead = html``): void {
  view.drawn.replace([]);
  view.scroller.classList.add('bare');
  fill(view.list, instead);
}

/** Shows the progress of an upload in its pending row. */
export function showProgress(view: ChatView, job: UploadJob): void {
  const row = job.chatId === view.id && view.pendingRow(job.temp);
  if (row) paintProgress(row, job);
}

function draw(view: ChatView, messages: Message[]): void {
  const { list, drawn } = view;
  const old = drawn.replace(messages);
  const rows = new Map<number, HTMLElement>();
  const above = new Map([...list.children].map((row) => [row, row.previousElementSibling]));
  for (const row of [...list.children] as HTMLElement[]) {
    if (drawn.of(row)) rows.set(keyAt(row), row);
    else row.remove();
  }

  // Neighbouring new rows are inserted together: one insertion is much faster than many.
  let fresh: Html[] = [];
  let next = list.firstElementChild;
  const insert = () => {
    if (!fresh.length) return;
    const markup = fresh.join('');
    if (next) next.insertAdjacentHTML('beforebegin', markup);
    else list.insertAdjacentHTML('beforeend', markup);
    fresh = [];
  };
  let day = '';
  for (const message of messages) {
    const itsDay = dayOf(message.created_at);
    if (itsDay !== day) fresh.push(dayMark(message.created_at));
    day = itsDay;
    const key = keyOf(message);
    const row = rows.get(key);
    if (!row) {
      fresh.push(rowHtml(view, message));
      continue;
    }
    insert();
    if (row === next) next = row.nextElementSibling;
    else list.insertBefore(row, next);
    if (!same(old.get(key), message)) renewRow(view, row, message);
  }
  insert();
  // Whether a row is the first or last of a run can only change beside an inserted or removed row.
  for (const row of list.children) if (above.get(row) !== row.previousElementSibling) group(view, row);
  group(view, list.lastElementChild);
}

/** Adds a row for one new message. The list scrolls along if the user is close to its end. */
export function appendMsg(view: ChatView, message: Message): void {
  const { list, drawn, place } = view;
  if (drawn.has(message)) return;
  if (!drawn.size) {
    list.replaceChildren();
    view.scroller.classList.remove('bare');
  }
  const row = msgEl(view, message);
  insertRow(view, row, message);

  const calm = drawn.grow();
  if (isMe(message.sender)) {
    place.toEnd();
    if (calm) animate(row, { opacity: [0, 1], transform: ['translateY(12px) scale(.98)', 'none'] }, { duration: 280 });
  }
  // Scrolling at once costs less than leaving it to the `ResizeObserver`, which needs another layout.
  else if (calm && place.nearEnd) place.toEnd(true);
  else if (!place.followEnd()) place.miss();
  trim(view);
}

/** Replaces a row by a new one, which keeps its focus and its place on screen. */
function renewRow(view: ChatView, old: HTMLElement, message: Message): HTMLElement {
  const row = msgEl(view, message, old);
  swapRow(old, row);
  view.place.replace(old, row);
  return row;
}

/** Inserts a row where its message belongs by id, before the pending copies. */
function insertRow(view: ChatView, row: HTMLElement, message: Message): void {
  const { list, drawn } = view;
  const own = rank(keyOf(message));
  let next: Element | null = null;
  for (let at = list.lastElementChild; at && !(rank(keyAt(at)) < own); at = at.previousElementSibling)
    if (at !== row && !at.matches('.day')) next = at;
  drawn.set(message);
  const moved = row.isConnected && messageAfter(row) !== next;
  if (!row.isConnected || moved) list.insertBefore(row, next);
  markDays(view, row);
  group(view, moved ? null : row);
}

function messageAfter(row: Element): Element | null {
  const next = row.nextElementSibling;
  return next?.matches('.day') ? messageAfter(next) : next;
}

const timeOf = (view: ChatView, row: Element): number => view.drawn.of(row)?.created_at ?? 0;

/** Rewrites the day lines: after midnight, "today" is yesterday. */
export function nameDays(view: ChatView): void {
  for (const day of $$(':scope > .day', view.list)) day.textContent = dayLabel(timeOf(view, day.nextElementSibling!));
}

/** Adds or removes the day lines before a row and before the next one. */
function markDays(view: ChatView, row: Element | null): void {
  const mark = (at: Element): void => {
    while (at.previousElementSibling?.matches('.day')) at.previousElementSibling.remove();
    const before = at.previousElementSibling;
    if (before && dayOf(timeOf(view, before)) === dayOf(timeOf(view, at))) return;
    at.before(h(dayMark(timeOf(view, at))));
    nameDays(view);
  };
  if (!row) return;
  const next = messageAfter(row);
  if (!row.matches('.day')) mark(row);
  if (next) mark(next);
}

/** Redraws the row of a changed message, if it has one. */
export function updateRow(view: ChatView, message: Message): void {
  const row = message.id === null ? view.pendingRow(message.temp as number) : view.row(message.id);
  if (!row) return;
  view.drawn.set(message);
  const fresh = renewRow(view, row, message);
  group(view, fresh);
}

/** Redraws a message by its id, unless it was deleted. */
export function redraw(view: ChatView, id: number): void {
  const message = findMessage(view.id, id);
  if (message) updateRow(view, message);
}

/** Replaces a pending copy with the service's record of the message. */
export function confirmRow(view: ChatView, temp: number, message: Message): void {
  const row = view.pendingRow(temp);
  if (!row) return;
  // The realtime copy may have come before the answer. And in a list that ends before the newest message, the row would
  // stand right below old ones.
  if (view.drawn.has(message) || state.partial.has(view.id)) return removeRow(view, row);
  view.drawn.delete(temp);
  const fresh = renewRow(view, row, message);
  // Messages of others may have got higher ids meanwhile, so the row may have to move.
  insertRow(view, fresh, message);
}

export function removeRow(view: ChatView, row: HTMLElement): void {
  view.drawn.delete(keyAt(row));
  if (!view.drawn.size) return renderAll(view);
  view.place.hold(() => {
    const next = row.nextElementSibling;
    row.remove();
    if (view.list.lastElementChild?.matches('.day')) view.list.lastElementChild.remove();
    const near = next ?? view.list.lastElementChild;
    markDays(view, near);
    group(view, near);
  });
}

/** Removes rows far from the one being read, and their messages. Scrolling back loads them again. */
export function trim(view: ChatView): void {
  const messages = state.msgs.get(view.id);
  if (!messages || messages.length <= MOST || view.selection.on) return;
  let row = view.place.nearEnd ? null : view.place.row;
  while (row && !view.drawn.of(row)) row = row.previousElementSibling as HTMLElement | null;
  const eye = row ? messages.findIndex((message) => keyOf(message) === keyAt(row)) : messages.length;
  keepMessages(view.id, eye - ROOM, eye + ROOM);
  renderAll(view);
}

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

/** More rows than this are cut down to those around the eye, so many on either side. */
const MOST = 240;
const ROOM = 100;

/** So many rows are built in one go: more would hold up a slow phone for longer than a frame. */
const STEP = 8;
/** So many rows go into an empty list at once. */
const WINDOW = 16;

/** Pending copies stand after everything else, in the order in which they were sent. */
const rank = (key: number): number => (key < 0 ? 1e15 - key : key);

const dayOf = (time: number): string => new Date(time).toDateString();
const dayMark = (time: number): Html => html`<div class="day">${dayLabel(time)}</div>`;

/** Presence travels with a message's sender, and no row shows it. */
const print = (message: Message): string =>
  JSON.stringify(message, (key, value) => (key === 'online' || key === 'last_seen' ? undefined : value));
const same = (a: Message | undefined, b: Message): boolean => a === b || (!!a && print(a) === print(b));

/** The loaded messages. A paid channel keeps them from those whose subscription is over. */
const messagesOf = ({ id, chat }: ChatView): Message[] => (chat.sub_price && !chat.member ? [] : (state.msgs.get(id) ?? []));

/** Brings the list in line with the loaded messages. Rows whose message is unchanged stay as they are. */
export const renderAll = (view: ChatView): void => renderMessages(view, messagesOf(view));

/**
 * Does the same over several frames when there is much to build: first what is next to the rows that are there, or to the
 * target. Nobody who scrolls feels a page coming in.
 */
export async function renderSteps(view: ChatView, target?: number): Promise<void> {
  while (!view.signal.aborted) {
    const messages = messagesOf(view);
    const isDrawn = (message: Message) => view.drawn.has(message);
    const step = view.drawn.size ? STEP : WINDOW;
    let [from, to] = [messages.findIndex(isDrawn), messages.findLastIndex(isDrawn) + 1];
    const at = target ? messages.findIndex(({ id }) => id === target) : -1;
    if (from < 0) from = to = at < 0 ? messages.length : at;
    // The target is scrolled to at once, however far from the rows that are there.
    else if (at >= 0) [from, to] = [Math.min(from, at), Math.max(to, at)];
    const part = messages.slice(Math.max(0, from - step), to + step);
    renderMessages(view, part);
    if (part.length === messages.length) return;
    await afterFrame();
  }
}

/** Has the list follow what is new at its end, when the user is nearly there. */
export function followEnd(view: ChatView): void {
  const last = state.msgs.get(view.id)?.at(-1);
  if (last && !view.drawn.has(last)) view.place.followEnd();
}

/** Shows these messages and no others, each in the row that it has already. */
export function renderMessages(view: ChatView, messages: Message[]): void {
  // The loaded ones were dropped, and others are on their way to take the place of these rows.
  if (view.drawn.size && !state.msgs.has(view.id)) return;
  const unread = view.unread.find(view);
  view.place.hold(() => {
    view.scroller.classList.toggle('bare', !messages.length);
    view.$('.older')!.hidden = !state.hasMore.get(view.id);
    if (messages.length) draw(view, messages);
    else clearRows(view, emptyState(view));
  });
  // The line above the unread messages may come later than the row below it, which is drawn again then.
  if (unread && !$('.unread-line', view.list)) redraw(view, unread);
  for (const job of uploadJobs.values()) showProgress(view, job);
}

/** Takes every row out of the list, and puts something else there. */
export function clearRows(view: ChatView, instead = html``): void {
  view.drawn.replace([]);
  view.scroller.classList.add('bare');
  fill(view.list, instead);
}

/** Shows in its pending row how much of an upload has gone. */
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

  // New rows that follow each other go in together.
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
    const its = dayOf(message.created_at);
    if (its !== day) fresh.push(dayMark(message.created_at));
    day = its;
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
  // The ends of the runs change only beside what came or left.
  for (const row of list.children) if (above.get(row) !== row.previousElementSibling) group(view, row);
  group(view, list.lastElementChild);
}

/** Adds the row of one new message. The list follows when the user is near its end. */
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
  // Going along at once is cheaper than waiting for the next frame to lay out the list.
  else if (calm && place.nearEnd) place.toEnd(true);
  else if (!place.followEnd()) place.miss();
  trim(view);
}

/** Builds a row anew: it stands for the old one, for the focus and for where the user reads. */
function renewRow(view: ChatView, old: HTMLElement, message: Message): HTMLElement {
  const row = msgEl(view, message, old);
  swapRow(old, row);
  view.place.replace(old, row);
  return row;
}

/** Puts a row where its message belongs: at the end, before the copies that still wait for their answer. */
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

/** Writes the days anew: what was today may be yesterday by now. */
export function nameDays(view: ChatView): void {
  for (const day of $$(':scope > .day', view.list)) day.textContent = dayLabel(timeOf(view, day.nextElementSibling!));
}

/** Puts a day in front of a row, and of the one after it, exactly where a new day begins. */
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

/** Builds the row of a changed message anew, if it has one. */
export function updateRow(view: ChatView, message: Message): void {
  const row = message.id === null ? view.pendingRow(message.temp as number) : view.row(message.id);
  if (!row) return;
  view.drawn.set(message);
  const fresh = renewRow(view, row, message);
  group(view, fresh);
}

/** Does so for a message that may have gone meanwhile. */
export function redraw(view: ChatView, id: number): void {
  const message = findMessage(view.id, id);
  if (message) updateRow(view, message);
}

/** The service's record takes the place of the pending copy. */
export function confirmRow(view: ChatView, temp: number, message: Message): void {
  const row = view.pendingRow(temp);
  if (!row) return;
  // Its row may be there already. In a list that ends before the newest message it would stand after old ones.
  if (view.drawn.has(message) || state.partial.has(view.id)) return removeRow(view, row);
  view.drawn.delete(temp);
  const fresh = renewRow(view, row, message);
  // The row may have to move: messages of others may turn out to be newer.
  insertRow(view, fresh, message);
}

/** Takes a row out of the list. */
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

/** Lets rows far from the eye leave, with their messages. Paging brings them back. */
export function trim(view: ChatView): void {
  const messages = state.msgs.get(view.id);
  if (!messages || messages.length <= MOST || view.selection.on) return;
  let row = view.place.nearEnd ? null : view.place.row;
  while (row && !view.drawn.of(row)) row = row.previousElementSibling as HTMLElement | null;
  const eye = row ? messages.findIndex((message) => keyOf(message) === keyAt(row)) : messages.length;
  keepMessages(view.id, eye - ROOM, eye + ROOM);
  renderAll(view);
}

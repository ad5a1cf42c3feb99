import type { Message } from '#common/types';
import { offlineError } from '#core/api';
import { after, afterFrame, ignore, latest, sleep } from '#core/async';
import { loadCachedMessages } from '#core/messages/cache';
import { loadAround, loadMessages, loadNewer, renewMessages } from '#core/messages/history';
import { findMessage, isLoaded } from '#core/messages/loaded';
import { state } from '#core/state';
import { showError } from '#kit/actions';
import { goesByKeys } from '#kit/focus';
import { isDesk } from '#kit/pages';
import { toast } from '#kit/toast';
import { renderKeys } from '../composer/botkeys';
import { renderComposer } from '../composer/composer';
import type { ChatView } from '../view';
import { clearRows, followEnd, renderAll, renderSteps, trim } from './draw';
import { keyOf } from './drawn';
import { focusRow } from './focus';

/** Closer than this to either end of the loaded messages, the next page is fetched. */
const AHEAD = 300;
/** Where the list will be after so many more scroll steps counts too. */
const SOON = 12;

/** What of a conversation is on its way. Only the functions of this file change it. */
export interface Loading {
  /** The first page, asked for before there was anything to see. */
  first?: Promise<Message[]>;
  /** An older or newer page. */
  page?: boolean;
  /** The newest page, for somebody who leaves the history. */
  newest?: Promise<unknown>;
}

/** Whether somebody reads further up and is not to be carried to the newest message. */
const readsUp = (view: ChatView) => () => !view.place.nearEnd;

/** The newest messages decide over a bot's Start button and keyboard. */
const renderFoot = (view: ChatView): void => (view.chat.peer?.is_bot ? renderComposer(view) : renderKeys(view));

const firstPage = ({ id, jumpToId: target }: ChatView, stay?: () => boolean) =>
  target ? loadAround(id, target) : loadMessages(id, undefined, stay);

/**
 * Begins to load a conversation before its page shows, so that it comes in one piece: with what is kept on this device, and
 * in wide windows, where nothing slides in, with what the service answers in a moment.
 */
export async function beginList(view: ChatView): Promise<void> {
  await loadCachedMessages(view.id);
  view.loading.first = firstPage(view);
  const there = view.loading.first.catch(ignore);
  if (isDesk() && (view.jumpToId || !isLoaded(view.id))) await Promise.race([there, sleep(250)]);
}

/** Fills the list when the conversation opens: the local messages first, then the service's. */
export async function loadList(view: ChatView): Promise<void> {
  const { id, signal, jumpToId: target } = view;
  const coming = view.loading.first;
  if (!coming) await loadCachedMessages(id);
  if (signal.aborted) return;
  if (!target && state.msgs.get(id)?.length) void renderSteps(view);
  else view.$('.older')!.hidden = false;
  let failure: unknown;
  try {
    const page = await (coming ?? firstPage(view, readsUp(view)));
    void renewMessages(id, page);
    view.loaded = true;
  } catch (error) {
    failure = error;
  }
  view.loading.first = undefined;
  view.jumpToId = null;
  if (signal.aborted) return;
  if (failure && (target || !offlineError(failure))) showError(failure);
  followEnd(view);
  void renderSteps(view, target ?? undefined);
  // The failure shows although the list may have rows by now: those that the user has just sent.
  view.$('.unloaded')!.hidden = !failure || isLoaded(id);
  if (target && (!failure || findMessage(id, target))) jumpTo(view, target);
  renderFoot(view);
  view.reading.mark();
}

/** Loads the newest messages again, after a time without connection. Who reads further up stays there. */
export async function refreshList(view: ChatView): Promise<void> {
  if (!view.loaded) return loadList(view);
  if (state.partial.has(view.id)) {
    void renewMessages(view.id);
    return moved(view);
  }
  try {
    const page = await loadMessages(view.id, undefined, readsUp(view));
    void renewMessages(view.id, page);
  } catch {
    return;
  }
  if (view.signal.aborted) return;
  followEnd(view);
  void renderSteps(view);
  renderFoot(view);
  view.reading.mark();
}

/** The row of the message that the user reads. */
function readRow({ place }: ChatView): HTMLElement | null {
  let { row } = place;
  while (row && !row.dataset.id) row = row.previousElementSibling as HTMLElement | null;
  return row;
}

/**
 * The messages that were loaded are no longer the chat's: they were cleared, or have other ids since a history came in
 * before them. Who reads further up stays at the same one.
 */
export async function loadAnew(view: ChatView): Promise<void> {
  const { id, signal, drawn, place } = view;
  const row = place.nearEnd ? null : readRow(view);
  const old = drawn.get(Number(row?.dataset.id));
  if (row && old?.id) {
    const page = await loadAround(id, old.id).catch(() => []);
    const same = page.find((message) => message.created_at === old.created_at && message.sender?.id === old.sender?.id);
    // The message isn't in the list: another change came meanwhile, which brings a list of its own.
    if (signal.aborted || (same?.id && !findMessage(id, same.id))) return;
    if (same) {
      row.dataset.id = String(same.id);
      renderAll(view);
      return moved(view);
    }
  }
  clearRows(view);
  place.toEnd();
  void loadList(view);
}

/** Brings the list in line when the page is on top again: another page may have loaded another part of the history. */
export async function resumeList(view: ChatView): Promise<void> {
  if (!view.drawn.size) return refreshList(view);
  const eye = Number(readRow(view)?.dataset.id);
  if (!eye || findMessage(view.id, eye)) renderAll(view);
  else if (view.place.nearEnd) await loadList(view);
  else
    try {
      await loadAround(view.id, eye);
      if (!view.signal.aborted) renderAll(view);
    } catch {}
  view.reading.mark();
}

function setPaging(view: ChatView, on: boolean): void {
  view.loading.page = on;
  view.$('.older')!.classList.toggle('on', on);
}

async function page(view: ChatView, load: () => Promise<unknown>): Promise<void> {
  if (view.loading.page) return;
  setPaging(view, true);
  const { id } = view;
  const partial = state.partial.has(id);
  const reach = () => `${state.msgs.get(id)?.length} ${state.hasMore.get(id)} ${state.partial.has(id)}`;
  const before = reach();
  const done = await load().then(
    () => true,
    () => false,
  );
  if (done) {
    // Who stands at the end of a part of the history goes on reading there.
    if (partial) view.place.leaveEnd();
    await renderSteps(view);
    // The far rows leave in a task of their own, after the new ones were drawn.
    await afterFrame();
  }
  setPaging(view, false);
  if (view.signal.aborted) return;
  if (partial && !state.partial.has(id)) renderFoot(view);
  // At the very top there may be nothing left to scroll that could ask for it again.
  if (!done || reach() === before) return void after(3000, () => moved(view), view.signal);
  trim(view);
  moved(view);
}

/** After every change of place or size: fetches what comes next, marks as read, shows the way to the end. */
export function moved(view: ChatView): void {
  const { id, place } = view;
  const partial = state.partial.has(id);
  const messages = state.msgs.get(id) ?? [];
  const first = messages[0]?.id;
  // Whoever flings through the history is there in a moment.
  const soon = place.step * SOON;
  const waiting = view.drawn.size < messages.length;
  if (!waiting && place.above + soon < AHEAD && first && state.hasMore.get(id)) void page(view, () => loadMessages(id, first));
  else if (!waiting && place.below - soon < AHEAD && partial) void page(view, () => loadNewer(id));
  if (place.below < 120 && !partial) {
    place.missNothing();
    view.reading.mark();
  }
  renderToEnd(view);
}

/** The button that leads to the end, with the number of messages that came meanwhile. */
export function renderToEnd(view: ChatView): void {
  const button = view.$('.to-end')!;
  button.classList.toggle('show', view.place.below >= AHEAD || state.partial.has(view.id));
  const badge = button.querySelector('.badge')!;
  const count = String(view.place.newBelow || '');
  // Runs with every scroll step: an unchanged word written again would have the page laid out again.
  if (badge.textContent === count) return;
  badge.textContent = count;
  button.ariaLabel = count ? `Вниз, новых сообщений: ${count}` : 'Вниз';
}

/** Leads to the newest message, loading it first when the list ends before it. */
export async function toEnd(view: ChatView): Promise<void> {
  if (state.partial.has(view.id)) {
    const { loading } = view;
    loading.newest ??= loadMessages(view.id).finally(() => {
      loading.newest = undefined;
    });
    await loading.newest;
    if (view.signal.aborted) return;
    void renderSteps(view);
    view.place.enterFrom('below');
    renderFoot(view);
  }
  view.place.toEnd(true);
  moved(view);
}

const GONE = 'Сообщение удалено';

/** Whether somebody types, here or elsewhere. The composer has the focus by itself when a conversation opens. */
const isTyping = ({ ta }: ChatView): boolean => {
  const at = document.activeElement;
  return at === ta ? !!ta?.value : !!at?.matches('input, textarea, [contenteditable]');
};

/** Scrolls to a message and flashes it. */
export function jumpTo(view: ChatView, id: number): void {
  const row = view.row(id);
  if (!row) return void toast(GONE);
  view.place.toRow(row);
  row.classList.remove('flash');
  // Only a style that was really without it starts the animation again.
  void row.offsetWidth;
  row.classList.add('flash');
  if (goesByKeys() && !isTyping(view)) focusRow(row);
  moved(view);
}

const beginJump = latest();

/** Scrolls to a message, after loading its surroundings when it isn't in the list. Of a deleted one only that is said. */
export async function jumpOrLoad(view: ChatView, id: number, deleted = false): Promise<void> {
  if (deleted) return void toast(GONE);
  if (view.whole) return jumpOrLoad(view.whole(), id);
  if (!view.row(id)) {
    const current = beginJump();
    try {
      const page = await loadAround(view.id, id, true);
      if (current() && !page.some((message) => message.id === id)) return void toast(GONE);
    } catch (error) {
      return showError(error);
    }
    // Another jump came meanwhile. This one only goes on if its message is loaded.
    if (view.signal.aborted || !(current() || findMessage(view.id, id))) return;
    const older = id < Math.max(...view.drawn.all.map(keyOf));
    void renderSteps(view, id);
    view.place.enterFrom(older ? 'above' : 'below');
  }
  jumpTo(view, id);
}

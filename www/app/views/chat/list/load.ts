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

/** The next page of messages is fetched when less than so many pixels are left above or below. */
const AHEAD = 300;
/** During fast scrolling, the place after so many more steps of the same length counts. */
const SOON = 12;

/** The requests of a conversation that are on their way. Only this file changes them. */
export interface Loading {
  /** The first page, requested before the conversation shows. */
  first?: Promise<Message[]>;
  /** Whether an older or newer page is loading. */
  page?: boolean;
  /** The newest page, loading for a user who jumps to the end. */
  newest?: Promise<unknown>;
}

/** Whether the user reads further up: the list must not jump to its end then. */
const readsUp = (view: ChatView) => () => !view.place.nearEnd;

/** The newest messages decide over a bot's Start button and its reply keyboard. */
const renderFoot = (view: ChatView): void => (view.chat.peer?.is_bot ? renderComposer(view) : renderKeys(view));

const firstPage = ({ id, jumpToId: target }: ChatView, stay?: () => boolean) =>
  target ? loadAround(id, target) : loadMessages(id, undefined, stay);

/**
 * Loads messages before the conversation shows, so that it appears complete: from the device, and in wide windows,
 * which have no opening animation to wait for, also from the service if it answers quickly.
 */
export async function beginList(view: ChatView): Promise<void> {
  await loadCachedMessages(view.id);
  view.loading.first = firstPage(view);
  const there = view.loading.first.catch(ignore);
  if (isDesk() && (view.jumpToId || !isLoaded(view.id))) await Promise.race([there, sleep(250)]);
}

/** Fills the list of an opened conversation, first from the device and then from the service. */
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
  // Also shown above rows: the user may have sent messages while the history didn't load.
  view.$('.unloaded')!.hidden = !failure || isLoaded(id);
  if (target && (!failure || findMessage(id, target))) jumpTo(view, target);
  renderFoot(view);
  view.reading.mark();
}

/** Loads the newest messages after a lost connection. A user who reads further up stays there. */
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

/** The row of the message at the user's reading place. */
function readRow({ place }: ChatView): HTMLElement | null {
  let { row } = place;
  while (row && !row.dataset.id) row = row.previousElementSibling as HTMLElement | null;
  return row;
}

/**
 * Loads the list anew after the history was cleared, or after an import has given all messages new ids. A user who
 * reads further up stays at the same message.
 */
export async function loadAnew(view: ChatView): Promise<void> {
  const { id, signal, drawn, place } = view;
  const row = place.nearEnd ? null : readRow(view);
  const old = drawn.get(Number(row?.dataset.id));
  if (row && old?.id) {
    const page = await loadAround(id, old.id).catch(() => []);
    const same = page.find((message) => message.created_at === old.created_at && message.sender?.id === old.sender?.id);
    // Another change has replaced the list meanwhile, and loads it itself.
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

/** Draws the list when the page is on top again: another page of the same chat may have loaded a different part of the history. */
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
    // At the end of a part of the history, the list must not jump on to what has just loaded below.
    if (partial) view.place.leaveEnd();
    await renderSteps(view);
    // Removing the far rows costs time, so it waits until the new ones are on screen.
    await afterFrame();
  }
  setPaging(view, false);
  if (view.signal.aborted) return;
  if (partial && !state.partial.has(id)) renderFoot(view);
  // At the very top, no scroll event may ever come to request the page again, so a timer does.
  if (!done || reach() === before) return void after(3000, () => moved(view), view.signal);
  trim(view);
  moved(view);
}

/** Runs after every scroll step and change of size: fetches the next page, marks messages as read, updates the "to the end" button. */
export function moved(view: ChatView): void {
  const { id, place } = view;
  const partial = state.partial.has(id);
  const messages = state.msgs.get(id) ?? [];
  const first = messages[0]?.id;
  // In a fast scroll the user is almost there when the page arrives, so it is requested earlier.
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

/** Updates the button that leads to the newest message, with the number of new ones. */
export function renderToEnd(view: ChatView): void {
  const button = view.$('.to-end')!;
  button.classList.toggle('show', view.place.below >= AHEAD || state.partial.has(view.id));
  const badge = button.querySelector('.badge')!;
  const count = String(view.place.newBelow || '');
  // This runs on every scroll step, and even writing the same text causes a new layout.
  if (badge.textContent === count) return;
  badge.textContent = count;
  button.ariaLabel = count ? `Вниз, новых сообщений: ${count}` : 'Вниз';
}

/** Scrolls to the newest message, which may have to be loaded first. */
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

/** Whether the user is typing. The composer's focus alone doesn't tell: it gets it whenever a conversation opens. */
const isTyping = ({ ta }: ChatView): boolean => {
  const at = document.activeElement;
  return at === ta ? !!ta?.value : !!at?.matches('input, textarea, [contenteditable]');
};

/** Scrolls to a message and makes it flash. */
export function jumpTo(view: ChatView, id: number): void {
  const row = view.row(id);
  if (!row) return void toast(GONE);
  view.place.toRow(row);
  row.classList.remove('flash');
  // Reading `offsetWidth` forces a layout. Without one between removing and adding the class, the animation wouldn't restart.
  void row.offsetWidth;
  row.classList.add('flash');
  if (goesByKeys() && !isTyping(view)) focusRow(row);
  moved(view);
}

const beginJump = latest();

/** Scrolls to a message, and loads the messages around it first when needed. For a deleted one there is only a toast. */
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
    // A newer jump has begun meanwhile: this one goes on only if that hasn't replaced its messages.
    if (view.signal.aborted || !(current() || findMessage(view.id, id))) return;
    const older = id < Math.max(...view.drawn.all.map(keyOf));
    void renderSteps(view, id);
    view.place.enterFrom(older ? 'above' : 'below');
  }
  jumpTo(view, id);
}

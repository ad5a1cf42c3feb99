/*
 * Puts a panel with the notes of one folder or tag in place of the conversation's scroller and
 * takes it away again on close. The loaded notes live in `notes`; copies still being sent are read
 * afresh from the pending store at each draw and stand behind them. Loads and bus events both end
 * in `draw`, which renders into a proxy of the view that has its own list. One signal, ended by
 * `close` or by the page, stops the requests and listeners.
 */
import type { Message } from '#common/types';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { waitingIn } from '#core/messages/pending';
import { onActs, showError } from '#kit/actions';
import { fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { fault } from '#kit/states';
import { onListActs } from '../list/acts';
import { clearRows, renderMessages, showProgress } from '../list/draw';
import { DrawnRows } from '../list/drawn';
import { attachGestures } from '../list/gestures';
import { jumpOrLoad } from '../list/load';
import { ReadingPlace } from '../list/place';
import { stopSelect } from '../menu/select';
import type { ChatView } from '../view';
import type { Selection } from './bar';

export interface NotesPanel {
  /** Loads the notes again. The old ones stay until the answer. */
  reload(): void;
  close(): void;
}

/** Elements with an effect of their own. A tap elsewhere on a note leads to its place in the history. */
const OWN_TAPS = 'button, a, video, [data-copy], [data-cmd], .spoiler, .wave, .m-more';

/** The same view with another list: text field, files and selection are shared. */
const withList = (view: ChatView, own: Partial<ChatView>): ChatView =>
  new Proxy(view, {
    // The receiver is passed on, so a getter of the view runs with the proxy as `this` and sees
    // the panel's own list.
    get: (target, key, receiver) => Reflect.get(key in own ? own : target, key, receiver),
    // Without a receiver the write lands in the chosen object itself: a change to a shared field
    // reaches the real view, and one to `list` or `drawn` stays here.
    set: (target, key, value) => Reflect.set(key in own ? own : target, key, value),
  });

/** Shows the notes of one folder or tag over the whole conversation. */
export function openNotes(view: ChatView, selection: Selection, leave: () => void): NotesPanel {
  const end = new AbortController();
  const signal = AbortSignal.any([end.signal, view.signal]);
  const panel = h(html`
    <div class="msgs saved-notes bare"><div class="unloaded"><span class="spin"></span></div><div class="msg-clip"><div class="msg-list"></div></div></div>`);
  let notes: Message[] = [];
  let loaded = false;
  const parts = { list: panel.querySelector<HTMLElement>('.msg-list')!, scroller: panel, signal };
  const own = withList(view, {
    ...parts,
    drawn: new DrawnRows(),
    place: new ReadingPlace(parts),
    message: (id) => notes.find((note) => note.id === id),
  });
  const inFolder = 'folder' in selection;
  view.scroller.hidden = true;
  // Leaves the notes first, so the caller gets a view whose conversation is visible again.
  view.whole = () => {
    leave();
    return view;
  };
  view.scroller.after(panel);

  const draw = () => {
    // A copy without `saved_folder` counts as null and matches no numbered folder. Under a tag no
    // waiting copies are shown.
    const waiting = inFolder ? waitingIn(view.id).filter(({ saved_folder = null }) => saved_folder === selection.folder) : [];
    const shown = [...notes, ...waiting];
    if (shown.length) return renderMessages(own, shown);
    const text = inFolder
      ? 'В папке пока пусто. Напишите заметку — она сохранится сюда, или откройте меню сообщения → «В папку».'
      : 'Нет сообщений с этим тегом';
    clearRows(own, html`<div class="empty">${icon(inFolder ? 'folder' : 'hash', 44)}<p>${text}</p></div>`);
  };
  const begin = latest();
  const load = async () => {
    // Each load makes the earlier ones outdated, so a slow old answer can't overwrite a newer one.
    const current = begin();
    const query = inFolder ? `folder=${selection.folder}` : `tag=${encodeURIComponent(selection.tag)}`;
    try {
      const found = await api.get(`/api/saved/messages?${query}`, { as: answers.messages, signal });
      if (!current()) return;
      // Turned round because `draw` appends the waiting copies, which belong at the newest end.
      notes = found.reverse();
      loaded = true;
      draw();
    } catch (error) {
      if (signal.aborted || !current()) return;
      // Notes already on screen survive a failed reload. If nothing has loaded yet, the error
      // takes the place of the list.
      if (loaded) showError(error);
      else fill(own.list, fault(error));
    }
    panel.querySelector('.unloaded')?.remove();
  };

  own.place.watch(() => {});
  onListActs(own);
  onActs(own.list, { again: () => void load() }, { signal });
  attachGestures(own);
  own.list.addEventListener(
    'click',
    ({ target }) => {
      // While messages are being selected, a tap must not leave the spot.
      const message = view.selection.on || (target as Element).closest(OWN_TAPS) ? undefined : own.messageOf(target as Element);
      if (message?.id) void jumpOrLoad(view, message.id);
    },
    { signal },
  );
  // A note that is being sent shows at once.
  bus.on(
    'msg:new',
    (message) => {
      if (message.chat_id !== view.id || message.id !== null || !inFolder) return;
      draw();
      own.place.toEnd();
    },
    { signal },
  );
  bus.on(
    'msg:replace',
    ({ msg }) => {
      // A note that is already listed must not be added twice.
      if (msg.chat_id !== view.id || !inFolder || notes.some(({ id }) => id === msg.id)) return;
      if (msg.saved_folder === selection.folder) notes = [...notes, msg];
      // Drawn even if the message went to another folder, because its waiting copy may have to go.
      draw();
    },
    { signal },
  );
  bus.on('msg:remove', ({ chat_id }) => chat_id === view.id && draw(), { signal });
  bus.on('upload:progress', (job) => showProgress(own, job), { signal });
  void load();

  return {
    reload: () => void load(),
    close: () => {
      // The selection is shared with the view and would otherwise outlast the panel.
      stopSelect(own);
      end.abort();
      panel.remove();
      view.scroller.hidden = false;
      view.whole = null;
    },
  };
}

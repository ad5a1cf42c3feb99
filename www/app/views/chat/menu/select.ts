/*
 * Runs the mode in which messages of a chat are picked to be forwarded, copied or deleted
 * together. Starting it lays a toolbar over the composer and adds an entry to the back stack; each
 * toggle then updates `view.selection`, the row's class and the count. The toolbar, the back stack
 * and the loss of the last picked message lead to `stopSelect`, which undoes what the start set
 * up.
 */
import type { Message } from '#common/types';
import { shareToChats } from '#components/pickers';
import { busy, onActs } from '#kit/actions';
import { copyText } from '#kit/clipboard';
import { focusedNow } from '#kit/focus';
import { $, $$, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { openOverlay } from '#kit/overlays';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { focusRow } from '../list/focus';
import { speakFocused } from '../list/spoken';
import type { ChatView } from '../view';
import { deleteDialog } from './delete';
import { forward, isForwardable } from './forward';

/** Removes the selection's entry from the back stack. */
const leaving = new WeakMap<ChatView, () => void>();

/**
 * Takes each message as it is now, so an edit made after picking counts. The copy kept by the
 * selection serves when the view no longer holds the message.
 */
const picked = (view: ChatView): Message[] => view.selection.messages.map((message) => view.message(message.id as number) ?? message);

/** Starts the selection with one message. */
export function startSelect(view: ChatView, id: number): void {
  // With the selection already on, the call is a plain toggle: no second bar is built, and an id
  // already picked is dropped.
  if (!view.selection.on) {
    view.selection.begin();
    view.el.classList.add('selecting');
    const bar = h(html`
      <div class="select-bar" role="toolbar" aria-label="Выбранные сообщения">
        <button class="icon-btn" data-act="close" title="Отмена" aria-label="Отмена">${icon('close')}</button>
        <b class="grow" aria-live="polite">Выбрано: 0</b>
        ${!view.isSecret && html`<button class="icon-btn" data-act="forward" title="Переслать" aria-label="Переслать">${icon('forward')}</button>`}
        <button class="icon-btn" data-act="copy" title="Копировать" aria-label="Копировать">${icon('copy')}</button>
        <button class="icon-btn danger" data-act="delete" title="Удалить" aria-label="Удалить">${icon('trash')}</button>
      </div>`);
    onActs(bar, {
      close: () => stopSelect(view),
      forward: () => forwardPicked(view),
      copy: () => copyPicked(view),
      // Cancelling the dialog or a failed request gives false, and the selection stays for another
      // try.
      delete: (button) => void busy(button, async () => (await deleteDialog(view, picked(view))) && stopSelect(view)),
    });
    view.el.append(bar);
    // The bar covers the composer. `inert` also closes the on-screen keyboard.
    view.$('.composer')!.inert = true;
    focusRow(view.row(id));
    const takeOff = openOverlay(() => stopSelect(view));
    leaving.set(view, takeOff);
    // A view that closes while selecting must not leave its entry on the back stack.
    view.signal.addEventListener('abort', takeOff, { once: true });
  }
  toggleSel(view, id);
}

function forwardPicked(view: ChatView): void {
  const all = picked(view);
  // Messages that can't be forwarded are left out silently: of three with one encrypted, two go.
  // Only when none remains does a toast say so, and then the selection stays.
  const messages = all.filter(isForwardable);
  if (!messages.length) return void toast(all.length > 1 ? 'Эти сообщения нельзя переслать' : 'Это сообщение нельзя переслать');
  shareToChats((chat) => forward(messages, chat.id));
  stopSelect(view);
}

/**
 * Joins the texts from the oldest to the newest with an empty line between them. Messages without
 * text are skipped.
 */
function copyPicked(view: ChatView): void {
  const texts = picked(view)
    .map((message) => message.text)
    .filter(Boolean);
  if (texts.length) void copyText(texts.join('\n\n'));
  stopSelect(view);
}

/** Selects a message or deselects it. The selection ends with its last message. */
export function toggleSel(view: ChatView, id: number): void {
  const { selection } = view;
  if (!selection.on) return;
  const message = view.message(id);
  // Asked first, so that a picked message can be dropped even when the view no longer holds it.
  if (selection.has(id)) selection.drop(id);
  else if (message) selection.add(id, message);
  haptic(6);
  view.row(id)?.classList.toggle('picked', selection.has(id));
  if (!selection.size) return stopSelect(view);
  $('.select-bar > b', view.el)!.textContent = `Выбрано: ${selection.size}`;
  speakFocused(view);
}

export function stopSelect(view: ChatView): void {
  if (!view.selection.on) return;
  // Ended before the back entry is taken off: if that calls `stopSelect` again, the check above
  // returns at once.
  view.selection.end();
  leaving.get(view)?.();
  view.el.classList.remove('selecting');
  view.$('.composer')!.inert = false;
  const bar = view.$('.select-bar');
  // The focus has to move before the bar is removed, or it would be lost with it. It goes to the
  // last picked row, so the rows must still have their class here.
  if (bar?.contains(focusedNow())) focusRow($$('.picked', view.list).at(-1) ?? view.place.row);
  bar?.remove();
  for (const row of $$('.picked', view.list)) row.classList.remove('picked');
  speakFocused(view);
}

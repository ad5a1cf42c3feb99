/*
 * Draws a checklist message and sends the user's ticks and new items. A tick goes through `wish`
 * under a key of message and item, and drawing asks `wished` under the same key, so the box and
 * the count show the wanted state before the service confirms it. Both kinds of change end in
 * `change`, which merges the answer into the loaded message. The text of a refused addition is
 * kept here until that message's dialog opens again.
 */
import { LENGTHS, MOST_OF } from '#common/limits';
import type { ChecklistItem, Message } from '#common/types';
import { api } from '#core/api';
import { editMessage, isLate } from '#core/messages/loaded';
import { resender } from '#core/net/resend';
import { isMe } from '#core/state';
import { inTurn, wish, wished } from '#core/wishes';
import { promptDlg } from '#kit/dialog';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { haptic } from '#kit/touch';
import { redraw } from '../list/draw';
import type { ChatView } from '../view';
import './polls.css';

type Checklist = Message<'checklist'>;

const tickOf = (id: number | null, item?: number): string => `tick ${id} ${item}`;

/**
 * A pending wish wins over `done_by`, which counts only as a yes or no here.
 */
const isDone = (id: number | null, item: ChecklistItem): boolean => wished(tickOf(id, item.id), !!item.done_by);

/** Whether the user may change the list. `others` is the author's setting for everybody else. */
const mayChange = ({ chat, isChannel, isAdmin }: ChatView, { id, sender }: Checklist, others?: boolean): boolean =>
  !!id && !!chat.member && (isMe(sender) || !!others) && (!isChannel || isAdmin);

export function checklistHtml(view: ChatView, message: Checklist): Html {
  const { title, items = [], others_mark, others_add } = message.media ?? {};
  const done = items.filter((item) => isDone(message.id, item)).length;
  const fixed = !mayChange(view, message, others_mark);
  const row = (item: ChecklistItem) => {
    const on = isDone(message.id, item);
    // `on` is checked too, so that the other person's name goes as soon as the user unticks their
    // item, while `done_by` is still set.
    const by = view.chat.type === 'group' && item.done_by && !isMe({ id: item.done_by }) && on;
    const words = html`<span class="grow"><span>${item.text}</span>${by && html`<small>${item.done_name}</small>`}</span>`;
    const state = html`role="checkbox" aria-checked="${on}" ${fixed && html`aria-disabled="true"`}`;
    return html`<button class="task${on && ' done'}${fixed && ' fixed'}" ${state} data-act="tick" data-item="${item.id}"><span class="check"></span>${words}</button>`;
  };
  // With 3 of 4 items done, `--p` is 0.75. An empty list gets 0, as 0 / 0 would put NaN into the
  // style.
  return html`<div class="tasks"><header>${icon('tasks', 18)}<b>${title || 'Список дел'}</b></header><small>${done} из ${items.length} выполнено</small><div class="progress" style="--p:${items.length ? done / items.length : 0}"></div>${items.map(row)}${
    items.length < MOST_OF.items &&
    mayChange(view, message, others_add) &&
    html`<button class="task add" data-act="addTask">${icon('plus', 20)}Добавить пункт</button>`
  }</div>`;
}

/** Sends a change and takes over only the changed item from the answer: others may have ticked more items since. */
async function change(
  view: ChatView,
  id: number,
  body: { action: 'toggle' | 'add'; item?: number; done?: boolean; text?: string; key?: string },
): Promise<void> {
  const answer = await api.post<Checklist>(`/api/messages/${id}/checklist`, body);
  if (isLate(answer, id, 'media')) return;
  const fresh = answer.media?.items ?? [];
  editMessage(view.id, id, (message) => {
    const { media } = message as Checklist;
    const known = media?.items ?? [];
    // The merge starts from the items loaded now, not from those at the time of the click. An
    // addition has no `body.item`, so it replaces nothing here.
    const items = known.map((item) => (item.id === body.item && fresh.find((one) => one.id === item.id)) || item);
    // With items 1, 2 and 3 loaded and an answer that holds 1 and 2, nothing is added and item 3
    // stays.
    const added = fresh.filter(({ id: one }) => !known.some((item) => item.id === one));
    return { ...message, media: { ...media, items: [...items, ...added] } };
  });
}

/** Ticks an item, or unticks it. It shows at once, and is undone when the service refuses. */
export async function tick(view: ChatView, message: Checklist, button: HTMLElement): Promise<void> {
  if (button.matches('.fixed')) return;
  const id = message.id as number;
  const item = Number(button.dataset.item);
  // The button was drawn with the pending wish, so a second click before the answer asks for the
  // opposite of the first.
  const done = button.ariaChecked !== 'true';
  haptic(10);
  await wish(tickOf(id, item), {
    from: !done,
    to: done,
    send: () => change(view, id, { action: 'toggle', item, done }),
    show: () => redraw(view, id),
  });
}

/** Items that could not be added, by message. The next dialog begins with their text. */
const untaken = new Map<number, string>();
const resend = resender();

export async function addTask(view: ChatView, message: Checklist): Promise<void> {
  const id = message.id as number;
  // The kept text is taken out before the dialog opens, so cancelling the dialog gives it up.
  const before = untaken.get(id) ?? '';
  untaken.delete(id);
  const text = await promptDlg('Новый пункт', before, 'Что нужно сделать', false, LENGTHS.item);
  if (!text) return;
  try {
    await inTurn(`tasks ${id}`, () => resend([id, text], (key) => change(view, id, { action: 'add', text, key })));
  } catch (error) {
    // Keeps the text for the next dialog, and throws on so that the caller learns of the failure.
    untaken.set(id, text);
    throw error;
  }
  redraw(view, id);
}

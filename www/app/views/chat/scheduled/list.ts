/*
 * Shows a chat's scheduled messages in a sheet and keeps them in step with the service. Nothing is
 * removed from the list locally: sending, deleting, an own message that arrives and a resync all
 * lead to a new request, whose answer is drawn. The sheet's signal ends the requests and bus
 * listeners when it closes.
 */
import type { Scheduled } from '#common/types';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { previewText } from '#core/messages/preview';
import { isMe } from '#core/state';
import { busy, onActs } from '#kit/actions';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { remote } from '#kit/remote';
import { namedFor } from '#kit/rows';
import { sheet } from '#kit/sheet';
import type { ChatView } from '../view';
import './scheduled.css';

/**
 * Uses the device's time zone and leaves out the year.
 */
const whenText = (at: number): string =>
  new Date(at).toLocaleString('ru-RU', { day: 'numeric', month: 'long', hour: '2-digit', minute: '2-digit' });

/**
 * A refused message shows the reason in place of its time, and keeps both buttons.
 */
const row = (message: Scheduled): Html => {
  const named = namedFor(message.text || previewText(message));
  return html`
  <div class="item">
    <span class="grow"><span class="sched-text">${message.text || previewText(message)}</span>${message.refused ? html`<small class="error">Не отправлено: ${message.refused}</small>` : html`<small>${icon('clock', 14)} ${whenText(message.send_at)}</small>`}</span>
    <button class="icon-btn" data-act="send" data-id="${message.id}" ${named('Отправить сейчас')}>${icon('send', 20)}</button>
    <button class="icon-btn danger" data-act="drop" data-id="${message.id}" ${named('Удалить')}>${icon('trash', 20)}</button>
  </div>`;
};

const NONE = html`<div class="empty"><p>Нет отложенных сообщений. Удерживайте кнопку отправки, чтобы запланировать.</p></div>`;

/** Lists the scheduled messages of a chat. Each can be sent at once or deleted. */
export function scheduledList(view: ChatView): void {
  const { body, close, signal } = sheet({ title: 'Отложенные' });
  // The sheet has to go with its page. If it closes first, its own signal takes this listener
  // away.
  view.signal.addEventListener('abort', close, { signal });
  const list = remote(body, {
    load: () => api.get(`/api/chats/${view.id}/scheduled`, { as: answers.scheduled, signal }),
    draw: (messages) => (messages.length ? html`<div class="list">${messages.map(row)}</div>` : NONE),
    waits: html`<div class="empty"><span class="spin"></span></div>`,
    signal,
  });
  // Builds a click handler from a request. The button stays busy until the reload has ended as
  // well, and a failed request still rejects after it.
  const change = (ask: (id: string | undefined) => Promise<unknown>) => (button: HTMLElement) =>
    void busy(button, async () => {
      // If the message has been sent meanwhile, the request fails, and only a new list removes it.
      await ask(button.dataset.id).finally(list.reload);
    });
  // A scheduled message that goes out arrives as an own message with an id. Copies still being
  // sent have a null id and change nothing in this list.
  bus.on('msg:new', ({ chat_id, id, sender }) => chat_id === view.id && id !== null && isMe(sender) && void list.reload(), { signal });
  bus.on('resync', () => void list.reload(), { signal });
  onActs(body, {
    send: change((id) => api.post(`/api/scheduled/${id}/send`, {}, { once: true })),
    drop: change((id) => api.del(`/api/scheduled/${id}`)),
  });
}

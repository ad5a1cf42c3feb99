import { after } from '#core/async';
import { bus } from '#core/bus';
import { socket } from '#core/net/socket';
import { state } from '#core/state';
import { announce } from './announce';
import { $, h, html } from './html';

const CONNECTING = 'Подключение…';

/** The pill at the top edge that shows a lost connection. */
export function connectionPill(): HTMLElement {
  const el = h(html`<button class="conn-state"><i class="spin"></i><span role="status"></span></button>`);
  el.onclick = () => void import('./reconnect').then(({ offerReconnect }) => offerReconnect());
  return el;
}

let shown = false;

function show(text: string | null): void {
  const pill = $('.conn-state');
  const line = pill && $('span', pill);
  // A new text node is read out, so there is one for each loss and not for every try to connect.
  if (text && line && !(shown && line.textContent === text)) line.replaceChildren(text);
  shown = !!text;
  pill?.classList.toggle('show', shown);
}

/** Shows that only the saved chats are there, or hides that again. */
export const showOffline = (offline: boolean): void => show(offline ? 'Нет сети — показаны сохранённые чаты' : null);

/** Short breaks aren't shown. */
let pending: (() => void) | null = null;

function connected(): void {
  pending?.();
  pending = null;
  if (shown) announce('Соединение восстановлено');
  show(null);
}

bus.on('ws:reconnecting', () => {
  pending ??= after(8000, () => {
    pending = null;
    if (!socket.connected && !state.offline) show(CONNECTING);
  });
});
bus.on('ws:open', connected);
bus.on('ws:any', () => {
  if (shown && socket.connected && !state.offline) connected();
});

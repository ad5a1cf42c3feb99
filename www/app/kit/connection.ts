import { after } from '#core/async';
import { bus } from '#core/bus';
import { socket } from '#core/net/socket';
import { state } from '#core/state';
import { $, h, html } from './html';
import { say } from './say';

const CONNECTING = 'Подключение…';

/** The pill at the top edge that tells of a lost connection. */
export function connectionPill(): HTMLElement {
  const el = h(html`<button class="conn-state"><i class="spin"></i><span role="status"></span></button>`);
  el.onclick = () => void import('./reconnect').then(({ offerReconnect }) => offerReconnect());
  return el;
}

let shown = false;

function show(text: string | null): void {
  const pill = $('.conn-state');
  const line = pill && $('span', pill);
  // Written again, the same words would be read out again with every attempt to connect.
  if (text && line && !(shown && line.textContent === text)) line.textContent = text;
  shown = !!text;
  pill?.classList.toggle('show', shown);
}

/** Tells that the saved chats are shown, or that the service answers again. */
export const showOffline = (offline: boolean): void => show(offline ? 'Нет сети — показаны сохранённые чаты' : null);

/** Short breaks in the connection are nobody's business. */
let pending: (() => void) | null = null;

function connected(): void {
  pending?.();
  pending = null;
  if (shown) say('Соединение восстановлено');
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

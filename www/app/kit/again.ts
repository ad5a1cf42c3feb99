import { isUnanswered } from '#core/api';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { socket } from '#core/net/socket';
import { $$, type Html, html } from './html';
import { icon } from './icons';

/** If requests fail although the connection stands, each wait is twice as long as the one before. */
const FIRST_WAIT = 2000;
const LONGEST_WAIT = 60_000;

let wait = FIRST_WAIT;
let triedAt = 0;
let stop: (() => void) | undefined;

/** Taps "Повторить" for the user wherever it is on screen. */
function press(): void {
  stop = undefined;
  triedAt = Date.now();
  for (const button of $$<HTMLButtonElement>('[data-lost]')) button.click();
}

function pressSoon(): void {
  if (stop || !socket.connected) return;
  wait = Date.now() - triedAt > 2 * LONGEST_WAIT ? FIRST_WAIT : Math.min(wait * 2, LONGEST_WAIT);
  stop = after(wait, press);
}

bus.on('ws:open', () => {
  stop?.();
  wait = FIRST_WAIT;
  // Screens with a `resync` handler load themselves first.
  stop = after(0, press);
});
bus.on('ws:close', () => {
  stop?.();
  stop = undefined;
});

/**
 * "Повторить", in the place of what didn't load. A tap calls `act` of the `onActs` around it. After a lost connection, the next one taps
 * it by itself.
 */
export function againButton(error: unknown, act = 'again'): Html {
  const lost = isUnanswered(error);
  // The connection may have come back before the request failed.
  if (lost) pressSoon();
  return html`<button type="button" class="btn" data-act="${act}" ${lost && html`data-lost`}>${icon('refresh', 20)}Повторить</button>`;
}

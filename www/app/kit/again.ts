import { isUnanswered } from '#core/api';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { socket } from '#core/net/socket';
import { $$, type Html, html } from './html';
import { icon } from './icons';

/** While the channel stands and requests still fail, each wait for the next try is twice as long as the one before. */
const FIRST_WAIT = 2000;
const LONGEST_WAIT = 60_000;

let wait = FIRST_WAIT;
let triedAt = 0;
let stop: (() => void) | undefined;

/** Taps for the user what still stands on the screen. What has left it, or was loaded by its own screen, asks for nothing. */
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
  // Screens that follow the connection by themselves come first.
  stop = after(0, press);
});
bus.on('ws:close', () => {
  stop?.();
  stop = undefined;
});

/**
 * "Повторить", in the place of what didn't come: whatever it stands in answers `act`. Unless the service has refused it, the
 * next connection brings it without a tap.
 */
export function againButton(error: unknown, act = 'again'): Html {
  const lost = isUnanswered(error);
  // The channel may have come back before the request was given up.
  if (lost) pressSoon();
  return html`<button type="button" class="btn" data-act="${act}" ${lost && html`data-lost`}>${icon('refresh', 20)}Повторить</button>`;
}

import { after } from '#core/async';
import { bus } from '#core/bus';
import { OPEN_FOR, setOpened } from './window';

let stopWaiting = () => {};

/** From now on protected chats open without a question, for a while. */
export function openWindow(): void {
  setOpened(Date.now());
  bus.emit('chats');
  stopWaiting();
  // Then their last messages disappear from the list.
  stopWaiting = after(OPEN_FOR, () => bus.emit('chats'));
}

/** Shuts the protected chats, those on the screen included. */
function relock(): void {
  stopWaiting();
  setOpened(0);
  bus.emit('chats');
  bus.emit('chatlock:shut');
}

/** So long the user may be away. */
const AWAY = 60_000;
let leftAt = 0;

const leave = (): void => {
  leftAt = Date.now();
};
const comeBack = (): void => {
  const away = leftAt ? Date.now() - leftAt : 0;
  leftAt = 0;
  if (away > AWAY) relock();
};
document.addEventListener('visibilitychange', () => (document.hidden ? leave() : comeBack()));
addEventListener('quorvex:pause', leave);
addEventListener('quorvex:resume', comeBack);

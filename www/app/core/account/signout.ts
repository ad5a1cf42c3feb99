import { sleep } from '../async';
import { bus } from '../bus';
import { cclear, cend } from '../device/cache';
import { ls } from '../ls';
import { keepToken, setToken } from '../net/session';
import { socket } from '../net/socket';

/** Signs out and reloads the page, which begins with the token `next` or with the sign-in screen. */
export async function leaveFor(next: string | null): Promise<void> {
  endPage();
  for (const key of ['me', 'vanish']) ls.del(key);
  for (const key of ls.keys('read_')) ls.del(key);
  // A database that never answers must not keep the user from signing out.
  await Promise.race([Promise.all([next ? keepToken(next) : setToken(null), cclear()]), sleep(3000)]);
  location.reload();
}

/** Closes the connection and stops writes. Uploads, and what must still be sent while the token is valid, hear `page:end`. */
export function endPage(): void {
  bus.emit('page:end');
  socket.close();
  cend();
}

import { sleep } from '../async';
import { bus } from '../bus';
import { cclear, cend } from '../device/cache';
import { ls } from '../ls';
import { keepToken, setToken } from '../net/session';
import { socket } from '../net/socket';
import { cancelUpload, endUpload, uploadJobs } from '../net/uploadjobs';

/** Signs out and reloads the page, which begins with the token `next` or with the sign-in screen. */
export async function leaveFor(next: string | null): Promise<void> {
  endPage();
  for (const key of ['me', 'vanish']) ls.del(key);
  for (const key of ls.keys('read_')) ls.del(key);
  // A database that never answers must not keep the user from signing out.
  await Promise.race([Promise.all([next ? keepToken(next) : setToken(null), cclear()]), sleep(3000)]);
  location.reload();
}

/** Closes the connection and stops uploads and writes. What must still be sent hears `page:end`, while the token is valid. */
export function endPage(): void {
  bus.emit('page:end');
  socket.close();
  for (const temp of uploadJobs.keys()) {
    cancelUpload(temp);
    // An upload that can't be cancelled any more would make the browser ask whether to leave the page.
    endUpload(temp);
  }
  cend();
}

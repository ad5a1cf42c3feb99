import { sleep } from '../async';
import { bus } from '../bus';
import { cclear, cend } from '../device/cache';
import { ls } from '../ls';
import { keepToken, setToken } from '../net/session';
import { socket } from '../net/socket';
import { cancelUpload, endUpload, uploadJobs } from '../net/uploadjobs';

/**
 * Ends the page of this user. Nothing of theirs reaches the next page, which begins with the given token, or with the
 * sign-in screen.
 */
export async function leaveFor(next: string | null): Promise<void> {
  endPage();
  for (const key of ['me', 'vanish']) ls.del(key);
  for (const key of ls.keys('read_')) ls.del(key);
  // A storage that never answers must not keep the user here.
  await Promise.race([Promise.all([next ? keepToken(next) : setToken(null), cclear()]), sleep(3000)]);
  location.reload();
}

/** From now on the page tells nobody anything and keeps nothing. What must still go out does so while the token counts. */
export function endPage(): void {
  bus.emit('page:end');
  socket.close();
  for (const temp of uploadJobs.keys()) {
    cancelUpload(temp);
    // A message that is on its way already can't be called back, and must not have the browser ask whether to stay.
    endUpload(temp);
  }
  cend();
}

import { sleep } from '#core/async';
import { postAuth } from '#core/auth';
import { bus } from '#core/bus';
import { cclear, cend } from '#core/cache';
import { ls } from '#core/ls';
import { setToken, storedToken, token } from '#core/session';
import { socket } from '#core/socket';
import { cancelUpload, endUpload, uploadJobs } from '#core/uploadjobs';

let leaving = false;

/** Signing out forgets everything of the user and loads the page anew, so nothing can reach the next one. */
async function signOut(): Promise<void> {
  // Several refused requests may tell it at once.
  if (leaving) return;
  leaving = true;
  if (token) void postAuth('logout', {}, { keepalive: true }).catch(() => {});
  socket.close();
  for (const temp of uploadJobs.keys()) {
    cancelUpload(temp);
    // A message that is on its way already can't be called back, and must not have the browser ask whether to stay.
    endUpload(temp);
  }
  cend();
  // While this tab slept, another one may have signed somebody in: what lies here is theirs.
  const kept = await Promise.race([storedToken(), sleep(1000)]);
  if (kept && token && kept !== token) return location.reload();
  ls.del('me');
  for (const key of ['outbox_', 'draft_', 'read_'].flatMap(ls.keys)) ls.del(key);
  // A storage that never answers must not keep the user here.
  await Promise.race([Promise.all([setToken(null), cclear()]), sleep(3000)]);
  location.reload();
}

bus.on('logout', () => void signOut());

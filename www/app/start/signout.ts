import { postAuth } from '#core/account/auth';
import { endPage, leaveFor } from '#core/account/signout';
import { type ApiError, api } from '#core/api';
import { ignore, sleep } from '#core/async';
import { ls } from '#core/ls';
import { storedToken, token } from '#core/net/session';
import { state } from '#core/state';
import { endPush } from '#kit/worker';

const REASON = 'signed_out';
interface Reason {
  title: string;
  text: string;
}

/** Keeps the reason for the next page when the staff has signed the user out. */
function keepReason({ status, message }: ApiError): void {
  const { username } = state.me ?? {};
  if (status === 403) ls.set(REASON, { title: `Вы вышли из аккаунта${username ? ` @${username}` : ''}`, text: message } satisfies Reason);
}

const reason = ls.get<Reason | null>(REASON);
if (reason) {
  ls.del(REASON);
  void import('#kit/dialog').then(({ modal }) => modal({ ...reason, buttons: [{ label: 'Понятно', cls: 'primary' }] }));
}

let leaving = false;

/** Signs out, forgets the user's data, and reloads the page for the next account on this device, if there is one. */
export async function signOut(): Promise<void> {
  // Several refused requests may call this at once.
  if (leaving) return;
  leaving = true;
  // Ends live locations, which others would go on seeing. That needs the session.
  if (token && ls.keys('live_').length) {
    const ended = import('#core/messages/liveplaces').then(({ endPlacesFromHere }) => endPlacesFromHere());
    await Promise.race([ended, sleep(2000)]).catch(ignore);
  }
  endPage();
  for (const key of ls.keys('draft_')) ls.del(key);
  const told = token && postAuth('logout', {}, { keepalive: true }).catch(keepReason);
  // Another tab may have signed somebody in while this one slept. The local data are theirs.
  const kept = await Promise.race([storedToken(), sleep(1000)]);
  if (kept && token && kept !== token) return location.reload();
  const quiet = endPush()
    .then((endpoint) => endpoint && api.post('/api/push/unsubscribe', { endpoint }, { keepalive: true }))
    .catch(() => undefined);
  const others = import('#core/account/accounts').then(async ({ removeCurrent, swapHabits }) => {
    const rest = await removeCurrent();
    swapHabits(undefined, rest[0]?.id);
    return rest;
  });
  const [next] = (await Promise.race([others, sleep(3000)]).catch(() => null)) ?? [];
  for (const kind of ['outbox_', 'begun_']) for (const key of ls.keys(next && state.me ? `${kind}${state.me.id}_` : kind)) ls.del(key);
  const swept = import('#core/messages/heldfiles').then(({ sweepFiles }) => sweepFiles()).catch(ignore);
  // The next account on this device keeps the notifications.
  if (!next) ls.set('webpush', false);
  // The next user wouldn't know the code.
  if (!next) await import('#core/account/applock').then(({ removeLock }) => removeLock()).catch(() => ls.del('applock'));
  await Promise.race([Promise.all([quiet, swept, told]), sleep(1000)]);
  await leaveFor(next?.token ?? null);
}

/*
 * Adds a passkey and signs in with one. Both follow the same path: the service gives options with
 * a challenge, the device makes or uses a credential, and the credential goes back with the
 * `challenge_id` of those options. The check `passkeys` is shared with the page and the review,
 * whose answers have the same shape.
 */
import type { PasskeyInfo, PasskeyOptions, Passkeys } from '#common/records/passkeys';
import type { SignInResult } from '#common/types';
import { askPassword } from '#components/askpassword';
import { postAuth } from '#core/account/auth';
import { api } from '#core/api';
import { all, record, text, time } from '#core/records';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { createPasskey, niceError, type PasskeyCredential, usePasskey } from './ceremony';

/**
 * `last_used` gets no value of its own when absent, and the row on the page then leaves that fact
 * out.
 */
const key = record<PasskeyInfo>({ id: text, name: text, created_at: time, last_used: time }, ['id'], { name: '', created_at: 0 });
export const passkeys = record<Passkeys>({ list: all(key), rp_id: text }, ['list']);

/** Waits for the device's dialog. Null after an error, which has been shown, or when the user has cancelled. */
async function credentialOf(ceremony: Promise<PasskeyCredential>): Promise<PasskeyCredential | null> {
  try {
    // The `await` matters: returning the bare promise would let its rejection escape this `catch`.
    return await ceremony;
  } catch (error) {
    const words = niceError(error as Error);
    // A cancellation has an empty text and shows nothing, yet the caller gets null just as after a
    // real error.
    if (words) toast(words);
    return null;
  }
}

/** Creates a passkey. Resolves with all passkeys of the account, or null when the user cancels. */
export async function addPasskey(): Promise<Passkeys | null> {
  // Filled in by `send` below, because one request both hands in the password and fetches the
  // options.
  let options: PasskeyOptions | undefined;
  const sure = await askPassword('Новый ключ доступа', {
    text: 'Ключ открывает аккаунт без пароля, поэтому сначала введите пароль.',
    label: 'Пароль от аккаунта',
    send: async (password) => {
      options = await api.post<PasskeyOptions>('/api/passkeys/options', { password });
    },
  });
  // The second test also tells the compiler that the options are set, which it can't see from the
  // assignment in the callback.
  if (!sure || !options) return null;
  const credential = await credentialOf(createPasskey(options));
  if (!credential) return null;
  // A refusal by the service rejects here and reaches the caller; null is only for a dialog that
  // gave no result.
  const answer = await api.post('/api/passkeys', { challenge_id: options.challenge_id, credential }, { as: passkeys });
  haptic(20);
  toast('Ключ доступа добавлен');
  return answer;
}

export async function signInWithPasskey(): Promise<SignInResult | null> {
  const options = await postAuth<PasskeyOptions>('passkey/options');
  const credential = await credentialOf(usePasskey(options));
  // Without a credential the null is returned as it is and no login request is sent.
  return credential && postAuth<SignInResult>('passkey/login', { challenge_id: options.challenge_id, credential });
}

/*
 * Creates and uses passkeys through the phone app's bridge where it has one, otherwise through the
 * browser's WebAuthn API. Either way the caller gets plain data that can be sent as JSON. The
 * bridge takes the options as JSON text and answers later through a global function, matched by
 * id. The browser works with bytes, so base64url text is decoded before the call and the results
 * are encoded after it.
 */
import type { PasskeyOptions } from '#common/records/passkeys';
import { fromBase64Url, toBase64Url } from '#core/codes/base64';
import { hasNative } from '#core/platform';

/** A credential in its JSON form. */
export type PasskeyCredential = Record<string, unknown>;

/**
 * The values are also the names of the methods on the phone's bridge.
 */
type Operation = 'passkeyCreate' | 'passkeyGet';

/**
 * Calls the phone hasn't answered yet, by id. An entry goes when its answer arrives or when the
 * call itself throws.
 */
const waiting = new Map<string, { done(credential: PasskeyCredential): void; fail(error: Error): void }>();

/** Calls the phone's credential manager. The answer comes through `__passkeyResult`. */
function askNative(operation: Operation, publicKey: object): Promise<PasskeyCredential> {
  // Set anew on each call, but each of these functions reads the same map, so an answer to an
  // earlier call still finds its caller.
  window.__passkeyResult = (id, ok, text) => {
    // A second answer with the same id, or one with an unknown id, finds no caller and is ignored.
    const caller = waiting.get(id);
    waiting.delete(id);
    if (ok) return caller?.done(JSON.parse(text) as PasskeyCredential);
    const error = new Error(text || 'Отменено');
    // The phone sends only a text, so a cancellation is recognised by its words and gets the
    // browser's error name, for which niceError stays silent. An empty text has become 'Отменено'
    // above and therefore counts as cancelled too.
    if (/отмен|cancel/i.test(error.message)) error.name = 'NotAllowedError';
    caller?.fail(error);
  };
  const id = Math.random().toString(36).slice(2);
  return new Promise((done, fail) => {
    // Stored before the call, because the phone might answer before the method returns.
    waiting.set(id, { done, fail });
    try {
      window.QuorvexNative?.[operation]?.(id, JSON.stringify(publicKey));
    } catch (error) {
      waiting.delete(id);
      fail(error);
    }
  });
}

type Named = { id: string }[] | undefined;
/**
 * Only the id turns into bytes, the other fields stay. Without a list the result is undefined, so
 * the option counts as not given.
 */
const named = (list: unknown) => (list as Named)?.map((one) => ({ ...one, id: fromBase64Url(one.id) }));

/**
 * `id` is already base64url text, but `rawId` is a buffer, which JSON.stringify would turn into an
 * empty object.
 */
const common = ({ id, rawId, type }: PublicKeyCredential): PasskeyCredential => ({ id, rawId: toBase64Url(rawId), type });

/** Creates a passkey on this device. */
export async function createPasskey({ publicKey }: PasskeyOptions): Promise<PasskeyCredential> {
  // The phone gets the options undecoded: bytes wouldn't survive being written as JSON.
  if (hasNative('passkeyCreate')) return askNative('passkeyCreate', publicKey);
  const user = publicKey.user as { id: string };
  const options = {
    ...publicKey,
    challenge: fromBase64Url(publicKey.challenge),
    user: { ...user, id: fromBase64Url(user.id) },
    excludeCredentials: named(publicKey.excludeCredentials),
  };
  const made = (await navigator.credentials.create({ publicKey: options as never })) as PublicKeyCredential;
  const response = made.response as AuthenticatorAttestationResponse;
  // The list of transports is empty in browsers that lack getTransports.
  return {
    ...common(made),
    response: {
      clientDataJSON: toBase64Url(response.clientDataJSON),
      attestationObject: toBase64Url(response.attestationObject),
      transports: response.getTransports?.() ?? [],
    },
  };
}

/** Signs a challenge with a passkey. */
export async function usePasskey({ publicKey }: PasskeyOptions): Promise<PasskeyCredential> {
  if (hasNative('passkeyGet')) return askNative('passkeyGet', publicKey);
  const options = {
    ...publicKey,
    challenge: fromBase64Url(publicKey.challenge),
    allowCredentials: named(publicKey.allowCredentials),
  };
  const found = (await navigator.credentials.get({ publicKey: options as never })) as PublicKeyCredential;
  const response = found.response as AuthenticatorAssertionResponse;
  // `userHandle` may be null, and then stays null instead of being encoded.
  return {
    ...common(found),
    response: {
      clientDataJSON: toBase64Url(response.clientDataJSON),
      authenticatorData: toBase64Url(response.authenticatorData),
      signature: toBase64Url(response.signature),
      userHandle: response.userHandle && toBase64Url(response.userHandle),
    },
  };
}

/**
 * An empty text isn't the same as a missing entry: `??` in niceError keeps the empty one, while an
 * unknown name falls back to the error's own message.
 */
const WORDS: Record<string, string> = {
  // The user has cancelled.
  NotAllowedError: '',
  AbortError: '',
  InvalidStateError: 'Этот ключ уже добавлен на устройстве',
  SecurityError: 'Ключи доступа работают только на сайте мессенджера по HTTPS',
};

/** The error message for the user; empty when they have cancelled. */
export const niceError = ({ name, message }: Error): string => WORDS[name] ?? (message || 'Не удалось');

/*
 * Lets people add passkeys to their account, rename and remove them, and sign in with one instead
 * of a password. Both adding and signing in take two calls: an options route stores a random
 * challenge in memory, and the second route takes it out again, checks what the device signed
 * against it and writes to the passkeys table. The answer therefore has to reach the same process
 * within the challenge's lifetime. A password reset, heard as an event, removes the account's
 * passkeys.
 */
import type { JsonWebKey } from 'node:crypto';
import { LENGTHS } from '#common/limits';
import type { PasskeyInfo, PasskeyOptions } from '#common/records/passkeys';
import type { SignInResult } from '#common/types';
import { prove } from '../auth/proof';
import { deviceOf, openSession } from '../auth/sessions';
import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import { Refusal, refuse } from '../base/refusal';
import type { Body, Call } from '../base/routes';
import { secret } from '../base/secret';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { letter } from '../mail/letter';
import { meOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { checkClient, type Expected, fromUrl, isSigned, readAuthenticator, readNewKey } from './ceremony';

/** Signing in with a passkey. */

interface PasskeyRow extends PasskeyInfo {
  user_id: number;
  key: JsonWebKey;
  /** How often the key was used, if the device counts that. */
  counter: number;
}

declare module '../base/database' {
  interface Tables {
    passkeys: PasskeyRow;
  }
}

/**
 * Deleting a user takes their passkeys along through the cascade. The index serves the lookups by
 * user_id, which listing, adding and the password reset rely on.
 */
const steps: Step[] = [
  `CREATE TABLE passkeys (
     id TEXT PRIMARY KEY,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     name TEXT NOT NULL,
     key JSON NOT NULL,
     counter INTEGER NOT NULL,
     backed_up BOOL,
     created_at INTEGER NOT NULL,
     last_used INTEGER
   );
   CREATE INDEX passkeys_by_user ON passkeys (user_id);`,
];

/**
 * Five minutes in milliseconds. The same value limits the stored question and is sent to the
 * browser as its timeout, so both give up at about the same time.
 */
const LIVES = 300_000;
const MOST = 20;
/** Passkeys belong to a host name, whatever the port. */
const siteOf = ({ site }: Pick<Call, 'site'>): string => new URL(site).hostname;

function start(service: Service): void {
  const { db, events, routes } = service;
  const attempts: Attempts = new Attempts();
  /** Open questions that devices have to sign. */
  const asked = new Map<string, { challenge: string; user_id?: number; until: number }>();

  const ask = (user_id?: number): { challenge_id: string; challenge: string } => {
    // Questions that nobody answers are dropped here, whenever a new one is asked, so the map
    // needs no timer to stay small.
    for (const [id, { until }] of asked) if (until < Date.now()) asked.delete(id);
    const [challenge_id, challenge] = [secret(12), secret()];
    asked.set(challenge_id, { challenge, user_id, until: Date.now() + LIVES });
    return { challenge_id, challenge };
  };

  /** The question that an answer belongs to. Each can be answered once. */
  const expect = (call: Pick<Call, 'body' | 'site'>, type: Expected['type'], user_id?: number): Expected => {
    const id = check.text(call.body.challenge_id, 'Запрос', 100);
    const found = asked.get(id);
    // Removed before it is checked, so a wrong or late answer uses the question up too and a retry
    // needs a new one.
    asked.delete(id);
    // Signing in passes no user_id, so it only accepts questions asked without one. A question for
    // adding a key can't be used to sign in, nor one person's question by another.
    if (!found || found.until < Date.now() || found.user_id !== user_id) refuse(400, 'Время вышло. Попробуйте ещё раз');
    return { type, challenge: found.challenge, site: siteOf(call) };
  };

  // Only the shape is checked here. Signing in looks the key up by this id, while adding a key
  // ignores it and takes the id from the authenticator's own bytes.
  const answerOf = (body: Body): { id: string; response: Body } => {
    const { id, response } = check.fields(body.credential, 'Ключ доступа');
    return { id: check.text(id, 'Ключ доступа', 2000, 1), response: check.fields(response, 'Ключ доступа') };
  };

  /** Turns errors from damaged data into refusals: they aren't the service's fault. */
  const sound = <T>(read: () => T): T => {
    try {
      return read();
    } catch (error) {
      // A refusal already has its own message and passes unchanged. Others, such as a RangeError
      // from readCbor or an error from createPublicKey, become a plain 400.
      if (error instanceof Refusal) throw error;
      return refuse(400, 'Ключ доступа не подошёл. Попробуйте ещё раз');
    }
  };

  const list = (me: UserRow): { list: PasskeyInfo[] } => ({
    list: db.all<PasskeyRow>`SELECT * FROM passkeys WHERE user_id = ${me.id} ORDER BY created_at`.map(
      ({ id, name, created_at, last_used, backed_up }) => ({ id, name, created_at, last_used, backed_up }),
    ),
  });

  const own = (me: UserRow, id: string): PasskeyRow => {
    const found = db.get('passkeys', id);
    // Somebody else's key gets the same 404 as one that doesn't exist, so the reply doesn't tell
    // that the id is in use.
    return found?.user_id === me.id ? found : refuse(404, 'Ключ доступа не найден');
  };

  events.on('password reset', ({ id, email }) => {
    // The rows are read before they are deleted, because the letter lists their names and dates.
    const keys = db.all<PasskeyRow>`SELECT * FROM passkeys WHERE user_id = ${id} ORDER BY created_at`;
    if (!keys.length) return;
    db.run`DELETE FROM passkeys WHERE user_id = ${id}`;
    const told = keys.map(({ name, created_at }) => `${name || 'Ключ доступа'}, создан ${new Date(created_at).toLocaleDateString('ru')}`);
    const text = `У вашего аккаунта Vantiro новый пароль. Ключи доступа удалены, свои можно создать заново:\n${told.join('\n')}`;
    if (email) letter(service, email, 'Пароль изменён, ключи доступа удалены', text, `Letter to ${email}: ${text}`);
  });

  routes.on('GET /api/passkeys', (call) => ({ ...list(call.me), rp_id: siteOf(call) }));

  // A new passkey opens the account, so adding one needs the password.
  routes.async(
    'POST /api/passkeys/options',
    (call) => prove(call, call.body.password),
    (call): PasskeyOptions => {
      const { me } = call;
      const { challenge_id, challenge } = ask(me.id);
      // The known ids serve twice: for the limit, and as excludeCredentials, by which a device
      // that already holds one of them declines to make another.
      const known = db.values<string>`SELECT id FROM passkeys WHERE user_id = ${me.id}`;
      if (known.length >= MOST) refuse(400, `Не больше ${MOST} ключей доступа`);
      return {
        challenge_id,
        publicKey: {
          rp: { id: siteOf(call), name: 'Vantiro' },
          user: { id: Buffer.from(String(me.id)).toString('base64url'), name: me.username, displayName: me.name },
          challenge,
          pubKeyCredParams: [-7, -257].map((alg) => ({ type: 'public-key', alg })),
          timeout: LIVES,
          excludeCredentials: known.map((id) => ({ type: 'public-key', id })),
          authenticatorSelection: { residentKey: 'required', requireResidentKey: true, userVerification: 'preferred' },
          attestation: 'none',
        },
      };
    },
  );

  routes.on('POST /api/passkeys', (call) => {
    const { me, body, session } = call;
    // The question is taken first, as its challenge and site are what both later checks compare
    // with.
    const expected = expect(call, 'webauthn.create', me.id);
    const { response } = answerOf(body);
    checkClient(fromUrl(response.clientDataJSON), expected);
    const fresh = sound(() => readNewKey(fromUrl(response.attestationObject), expected.site));
    // The id is the primary key across all accounts, so a key that belongs to anybody is refused
    // here before the insert can fail on it.
    if (db.get('passkeys', fresh.id)) refuse(409, 'Этот ключ уже добавлен');
    // The new key brings its id, key, counter and backed_up. It is named after the device of the
    // session until its owner renames it.
    db.add('passkeys', { ...fresh, user_id: me.id, name: session.device, created_at: Date.now() });
    return list(me);
  });

  routes.on('PATCH /api/passkeys/:key', ({ me, key, body }) => {
    db.change('passkeys', own(me, key), { name: check.text(body.name, 'Название', LENGTHS.passkey) });
    return list(me);
  });

  routes.on('DELETE /api/passkeys/:key', ({ me, key }) => {
    db.delete('passkeys', own(me, key).id);
    return list(me);
  });

  // Several can be removed at once, as after a theft.
  routes.on('POST /api/passkeys/delete', ({ me, body }) => {
    const ids = check.list(body.ids, 'Ключи доступа', MOST).map((id) => check.text(id, 'Ключ доступа', 2000, 1));
    // Ids that are unknown or belong to others are skipped without an error, so the rest of the
    // list is still removed.
    for (const id of ids) if (db.get('passkeys', id)?.user_id === me.id) db.delete('passkeys', id);
    return list(me);
  });

  routes.open('POST /api/auth/passkey/options', (call): PasskeyOptions => {
    // Nobody is known yet, so the question has no user. The empty allowCredentials lets the device
    // offer the passkeys it keeps for this site, which is why new ones are made with residentKey
    // required.
    const { challenge_id, challenge } = ask();
    return {
      challenge_id,
      publicKey: { challenge, rpId: siteOf(call), timeout: LIVES, userVerification: 'preferred', allowCredentials: [] },
    };
  });

  routes.open('POST /api/auth/passkey/login', (call): SignInResult => {
    const { body, ip } = call;
    // Failures are counted by address, because the account is unknown until the key has been
    // found.
    const who = `passkey ${ip}`;
    attempts.check(who);
    const expected = expect(call, 'webauthn.get');
    const { id, response } = answerOf(body);
    const [client, authenticator, signature] = [response.clientDataJSON, response.authenticatorData, response.signature].map(fromUrl);
    checkClient(client, expected);
    const known = db.get('passkeys', id) ?? attempts.fail(who, 'Такого ключа доступа здесь нет. Войдите по паролю');
    const proof = sound(() => readAuthenticator(authenticator, expected.site));
    // Without presence the signature isn't checked at all. It covers the authenticator's bytes and
    // the hash of the client data, so the challenge and the counter are signed too.
    const right = proof.present && sound(() => isSigned(known.key, authenticator, client, signature));
    // The counter of a real key only rises. A lower one means that the key was copied.
    if (!right || (proof.counter && proof.counter <= known.counter)) attempts.fail(who, 'Ключ доступа не подошёл');
    attempts.forget(who);
    // The next sign-in is compared with this counter: once 6 is stored, an answer with 6 is
    // refused and one with 7 passes.
    db.change('passkeys', known, { counter: proof.counter, backed_up: proof.backed_up, last_used: Date.now() });
    // The cast relies on the foreign key, which ties each passkey to a row in users.
    const user = db.get('users', known.user_id) as UserRow;
    return { token: openSession(db, user.id, deviceOf(body.device)), user: meOf(service, user) };
  });
}

export default { needs: ['auth'], steps, start } satisfies Area;

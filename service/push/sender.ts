import { createPrivateKey, generateKeyPairSync, type JsonWebKey, sign } from 'node:crypto';
import { asWork } from '../base/context';
import type { Database } from '../base/database';
import { reach } from '../base/outside';
import { encrypt } from './encrypt';
import type { SubscriptionRow } from './tables';

const HALF_DAY = 43_200;
/** Push servers keep a message for so many seconds when the browser is offline. */
const DAY = 86_400;

const base64url = (value: object): string => Buffer.from(JSON.stringify(value)).toString('base64url');

/** The public key as an uncompressed point, as browsers expect it. */
const pointOf = ({ x = '', y = '' }: JsonWebKey): string =>
  Buffer.concat([Buffer.from([4]), Buffer.from(x, 'base64url'), Buffer.from(y, 'base64url')]).toString('base64url');

/** Sends pushes. Push servers recognise this service by its own key (RFC 8292). */
export class PushSender {
  private readonly jwk: JsonWebKey;
  readonly key: string;

  constructor(private db: Database) {
    let kept = db.get('push_key', 1);
    if (!kept?.jwk) {
      const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
      kept = db.put('push_key', { id: 1, jwk: privateKey.export({ format: 'jwk' }) });
    }
    this.jwk = kept.jwk;
    this.key = pointOf(this.jwk);
  }

  private permit(endpoint: string): string {
    const claims = { aud: new URL(endpoint).origin, exp: Math.floor(Date.now() / 1000) + HALF_DAY, sub: 'mailto:push@vantiro.example' };
    const token = `${base64url({ typ: 'JWT', alg: 'ES256' })}.${base64url(claims)}`;
    const key = createPrivateKey({ key: this.jwk, format: 'jwk' });
    const signature = sign('sha256', Buffer.from(token), { key, dsaEncoding: 'ieee-p1363' });
    return `vapid t=${token}.${signature.toString('base64url')}, k=${this.key}`;
  }

  /** Sends a push. Returns whether the push server has accepted it, and never rejects. */
  async send({ endpoint, keys }: SubscriptionRow, payload: object, keep = DAY): Promise<boolean> {
    try {
      const { status } = await reach(endpoint, {
        method: 'POST',
        headers: {
          Authorization: this.permit(endpoint),
          'Content-Encoding': 'aes128gcm',
          'Content-Type': 'application/octet-stream',
          TTL: String(keep),
          Urgency: 'high',
        },
        body: encrypt(JSON.stringify(payload), keys),
        redirects: 0,
        timeout: 10_000,
      });
      // The browser has ended the subscription.
      if (status === 404 || status === 410) asWork(() => this.db.delete('push_subscriptions', endpoint));
      return status >= 200 && status < 300;
    } catch {
      return false;
    }
  }
}

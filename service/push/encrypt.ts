import { createCipheriv, createECDH, hkdfSync, randomBytes } from 'node:crypto';

/** The browser's keys, with which only it can read a push. */
export interface PushKeys {
  p256dh: string;
  auth: string;
}

const derive = (key: Buffer, salt: Buffer, info: string | Buffer, length: number): Buffer =>
  Buffer.from(hkdfSync('sha256', key, salt, info, length));

/** Encrypts a push so that the push server can't read it (RFC 8291). `salt` and `secret` are given in tests only. */
export function encrypt(text: string, { p256dh, auth }: PushKeys, salt = randomBytes(16), secret?: Buffer): Buffer {
  const browser = Buffer.from(p256dh, 'base64url');
  const own = createECDH('prime256v1');
  if (secret) own.setPrivateKey(secret);
  else own.generateKeys();
  const shared = own.computeSecret(browser);
  const info = Buffer.concat([Buffer.from('WebPush: info\0'), browser, own.getPublicKey()]);
  const key = derive(shared, Buffer.from(auth, 'base64url'), info, 32);

  const cipher = createCipheriv(
    'aes-128-gcm',
    derive(key, salt, 'Content-Encoding: aes128gcm\0', 16),
    derive(key, salt, 'Content-Encoding: nonce\0', 12),
  );
  // The byte 2 marks the last record; there is only one.
  const sealed = [cipher.update(text), cipher.update(Buffer.from([2])), cipher.final(), cipher.getAuthTag()];
  const size = Buffer.alloc(5);
  size.writeUInt32BE(4096);
  size[4] = own.getPublicKey().length;
  return Buffer.concat([salt, size, own.getPublicKey(), ...sealed]);
}

import { createCipheriv, createDecipheriv, createHmac, randomBytes } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Service } from './service';

/** Keeps secrets so that a copy of the database alone tells none of them: their key is a file of its own. */
export class Sealing {
  private readonly key: Buffer;

  constructor({ folder }: Service) {
    const file = join(folder, 'secrets.key');
    if (!existsSync(file)) {
      // The key has its name once it is whole: with half of one, nothing could be sealed for good.
      writeFileSync(`${file}.part`, randomBytes(32), { mode: 0o600 });
      renameSync(`${file}.part`, file);
    }
    this.key = readFileSync(file);
    if (this.key.length !== 32) throw new Error(`${file} is damaged: put the one of a copy in its place`);
  }

  seal(secret: Buffer): string {
    const iv = randomBytes(12);
    const cipher = createCipheriv('aes-256-gcm', this.key, iv);
    const sealed = Buffer.concat([cipher.update(secret), cipher.final()]);
    return Buffer.concat([iv, cipher.getAuthTag(), sealed]).toString('base64');
  }

  open(sealed: string): Buffer {
    const bytes = Buffer.from(sealed, 'base64');
    const cipher = createDecipheriv('aes-256-gcm', this.key, bytes.subarray(0, 12));
    cipher.setAuthTag(bytes.subarray(12, 28));
    return Buffer.concat([cipher.update(bytes.subarray(28)), cipher.final()]);
  }

  /** What tells a code again without keeping it. */
  mark = (text: string): string => createHmac('sha256', this.key).update(text).digest('base64url');
}

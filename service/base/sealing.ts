import { createCipheriv, createDecipheriv, createHmac, randomBytes } from 'node:crypto';
import { createReadStream, createWriteStream, readFileSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { Obstacle } from './obstacle';
import type { Service } from './service';

/** A sealed file begins with the cipher's initial vector of `START` bytes and ends with its authentication tag of `END` bytes. */
const START = 12;
const END = 16;

/** Encrypts secrets with a key that lies in a file of its own, so that a copy of the database reveals none. */
export class Sealing {
  private readonly key: Buffer;

  constructor({ folder }: Pick<Service, 'folder'>) {
    const file = join(folder, 'secrets.key');
    this.key = readFileSync(file);
    if (this.key.length !== 32) throw new Obstacle(`${file} is damaged: put the one that you keep apart in its place`);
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

  /** Whether this key has sealed the text. */
  opens(sealed: string): boolean {
    try {
      this.open(sealed);
      return true;
    } catch {
      return false;
    }
  }

  /** Files are encrypted with a key derived from the main one. */
  private get fileKey(): Buffer {
    return createHmac('sha256', this.key).update('files').digest();
  }

  /** Encrypts a file of any size into `to`. */
  async sealFile(from: string, to: string): Promise<void> {
    const iv = randomBytes(START);
    const cipher = createCipheriv('aes-256-gcm', this.fileKey, iv);
    const file = createWriteStream(to, { mode: 0o600, flush: true });
    file.write(iv);
    await pipeline(
      createReadStream(from),
      cipher,
      async function* (parts: AsyncIterable<Buffer>) {
        yield* parts;
        yield cipher.getAuthTag();
      },
      file,
    );
  }

  /** Decrypts a file. When it throws, what lies in `to` must not be used. */
  async openFile(from: string, to: string): Promise<void> {
    const file = await open(from);
    const { size } = await file.stat();
    const [iv, tag] = [Buffer.alloc(START), Buffer.alloc(END)];
    await file.read(iv, 0, START, 0);
    await file.read(tag, 0, END, size - END);
    await file.close();
    const cipher = createDecipheriv('aes-256-gcm', this.fileKey, iv).setAuthTag(tag);
    await pipeline(
      createReadStream(from, { start: START, end: size - END - 1 }),
      cipher,
      createWriteStream(to, { mode: 0o600, flush: true }),
    );
  }

  /** A keyed hash: recognises a code again without storing it. */
  mark = (text: string): string => createHmac('sha256', this.key).update(text).digest('base64url');
}

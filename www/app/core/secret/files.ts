import { rawUrl } from '../address';
import { fromBase64, toBase64 } from '../codes/base64';
import { ANY, typeOf } from './filetype';

/** The key of an encrypted file. It is sent inside the encrypted message. */
export interface FileKey {
  fk: string;
  fiv: string;
}

/** Encrypts a file with a new key. */
export async function encryptBlob(blob: Blob): Promise<FileKey & { blob: Blob }> {
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, true, ['encrypt']);
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, await blob.arrayBuffer());
  const raw = await crypto.subtle.exportKey('raw', key);
  return { blob: new Blob([sealed], { type: ANY }), fk: toBase64(raw), fiv: toBase64(iv) };
}

/** The types and sizes of decrypted files, by their local addresses. */
const found = new Map<string, Pick<Blob, 'type' | 'size'>>();
export const foundAt = (local: string): Pick<Blob, 'type' | 'size'> | undefined => found.get(local);

async function open(address: string, { fk, fiv }: FileKey, told?: string): Promise<string> {
  const answer = await fetch(rawUrl(address));
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const key = await crypto.subtle.importKey('raw', fromBase64(fk), 'AES-GCM', false, ['decrypt']);
  const plain = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: fromBase64(fiv) }, key, await answer.arrayBuffer());
  const blob = new Blob([plain], { type: typeOf(new Uint8Array(plain), told) });
  const local = URL.createObjectURL(blob);
  found.set(local, blob);
  return local;
}

/** By address and key: a sender may name the files of others, and only a key shows that these are theirs to show. */
const copies = new Map<string, Promise<string>>();

/** Remembers the local copy of a sent file, so that it isn't downloaded. */
export const keepCopy = ({ url, fk }: { url: string; fk: string }, local: string): unknown =>
  copies.set(`${url} ${fk}`, Promise.resolve(local));

/** The local address of a decrypted file. Each file is fetched once per page. */
export function decryptBlobUrl(url: string, fk: string, fiv: string, mime?: string): Promise<string> {
  const name = `${url} ${fk}`;
  let copy = copies.get(name);
  if (!copy) {
    copy = open(url, { fk, fiv }, mime);
    copies.set(name, copy);
    copy.catch(() => copies.delete(name));
  }
  return copy;
}

const refused = new Map<string, Promise<boolean>>();

/**
 * Whether the service has found that an unencrypted file, as a sticker, can't be drawn. Browsers would try nevertheless, and a few
 * bytes can unpack to gigabytes. Animations are checked as they are unpacked.
 */
export function isRefused(url: string): Promise<boolean> {
  let answer = url.endsWith('.tgs') ? Promise.resolve(false) : refused.get(url);
  if (!answer) {
    answer = fetch(rawUrl(url), { method: 'HEAD' }).then(
      ({ ok, headers }) => ok && headers.get('Content-Type') === ANY,
      () => false,
    );
    refused.set(url, answer);
  }
  return answer;
}

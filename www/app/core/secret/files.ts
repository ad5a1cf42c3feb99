import { rawUrl } from '../address';
import { fromBase64, toBase64 } from '../codes/base64';

const ANY = 'application/octet-stream';
/** What a browser shows or plays. Anything else it might run, and a drawing may have more parts than it can draw. */
const SHOWN = /^(?:image\/(?!svg)|audio\/|video\/)/i;

/** What opens an encrypted file. It travels inside the encrypted message. */
export interface FileKey {
  fk: string;
  fiv: string;
}

/** Encrypts a file under a key of its own. */
export async function encryptBlob(blob: Blob): Promise<FileKey & { blob: Blob }> {
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, true, ['encrypt']);
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, await blob.arrayBuffer());
  const raw = await crypto.subtle.exportKey('raw', key);
  return { blob: new Blob([sealed], { type: ANY }), fk: toBase64(raw), fiv: toBase64(iv) };
}

async function open(address: string, { fk, fiv }: FileKey, type: string): Promise<string> {
  const answer = await fetch(rawUrl(address));
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const key = await crypto.subtle.importKey('raw', fromBase64(fk), 'AES-GCM', false, ['decrypt']);
  const plain = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: fromBase64(fiv) }, key, await answer.arrayBuffer());
  // The service couldn't look at the file, so its type is the sender's word: only harmless ones are shown.
  return URL.createObjectURL(new Blob([plain], { type: SHOWN.test(type) ? type : ANY }));
}

const copies = new Map<string, Promise<string>>();

/** Remembers the local copy of a file that was sent from here: it needs no download. */
export const keepCopy = (url: string, local: string): unknown => copies.set(url, Promise.resolve(local));

/** The local address of the decrypted file, fetched and opened once as long as the page lives. */
export function decryptBlobUrl(url: string, fk: string, fiv: string, mime?: string): Promise<string> {
  let copy = copies.get(url);
  if (!copy) {
    copy = open(url, { fk, fiv }, mime || ANY);
    copies.set(url, copy);
    copy.catch(() => copies.delete(url));
  }
  return copy;
}

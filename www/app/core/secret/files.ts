import { rawUrl } from '../address';
import { fromBase64, toBase64 } from '../codes/base64';

const ANY = 'application/octet-stream';
/** Types that browsers only show or play. Others may contain scripts, and an SVG may have more parts than the browser can draw. */
const SHOWN = /^(?:image\/(?!svg)|audio\/|video\/)/i;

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

async function open(address: string, { fk, fiv }: FileKey, type: string): Promise<string> {
  const answer = await fetch(rawUrl(address));
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const key = await crypto.subtle.importKey('raw', fromBase64(fk), 'AES-GCM', false, ['decrypt']);
  const plain = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: fromBase64(fiv) }, key, await answer.arrayBuffer());
  // The service can't check the file, so its type is the sender's claim. Only harmless types are kept.
  return URL.createObjectURL(new Blob([plain], { type: SHOWN.test(type) ? type : ANY }));
}

const copies = new Map<string, Promise<string>>();

/** Remembers the local copy of a sent file, so that it isn't downloaded. */
export const keepCopy = (url: string, local: string): unknown => copies.set(url, Promise.resolve(local));

/** The local address of a decrypted file. Each file is fetched once per page. */
export function decryptBlobUrl(url: string, fk: string, fiv: string, mime?: string): Promise<string> {
  let copy = copies.get(url);
  if (!copy) {
    copy = open(url, { fk, fiv }, mime || ANY);
    copies.set(url, copy);
    copy.catch(() => copies.delete(url));
  }
  return copy;
}

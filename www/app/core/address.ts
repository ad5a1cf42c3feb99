import { ApiError } from './api';
import { SERVER } from './net/servers';
import { inShell, SHELL_HOST } from './platform';

const PROXY = `https://${SHELL_HOST}/proxy?u=`;

/** Makes a service path loadable. Only the four schemes that media use pass as they are; anything else is a path of the service. */
export function rawUrl(path: string | null | undefined): string {
  if (!path) return '';
  if (/^(https?|blob|data):/.test(path)) return path;
  return SERVER + (path.startsWith('/') ? '' : '/') + path;
}

/** The address from which the page loads a picture, sound or video. The Android web view takes plain-http media through its shell. */
export function mediaUrl(path: string | null | undefined): string {
  const address = rawUrl(path);
  return inShell && address.startsWith('http://') ? PROXY + encodeURIComponent(address) : address;
}

export const unproxy = (address: string): string =>
  address.startsWith(PROXY) ? (new URL(address).searchParams.get('u') ?? address) : address;

const copies = new Map<string, Promise<string>>();

/** A local copy of the file, for elements that fail to load it themselves. */
export function mediaBlobUrl(address: string): Promise<string> {
  const source = unproxy(address.replace(/#.*$/, ''));
  let copy = copies.get(source);
  if (!copy) {
    // Without a connection, the browser's own copy is better than none.
    const found = fetch(source).catch(() => fetch(source, { cache: 'force-cache' }));
    copy = found.then(async (answer) => {
      if (!answer.ok) throw new ApiError(`HTTP ${answer.status}`, answer.status);
      return URL.createObjectURL(await answer.blob());
    });
    copies.set(source, copy);
    copy.catch(() => copies.delete(source));
  }
  return copy;
}

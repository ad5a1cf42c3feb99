import { ApiError } from './api';
import { SERVER } from './net/servers';
import { inShell, SHELL_HOST } from './platform';

const PROXY = `https://${SHELL_HOST}/proxy?u=`;

/** The full address of a path of the service. Addresses with the schemes http, https, blob and data stay as they are. */
export function rawUrl(path: string | null | undefined): string {
  if (!path) return '';
  if (/^(https?|blob|data):/.test(path)) return path;
  return SERVER + (path.startsWith('/') ? '' : '/') + path;
}

/** The address from which the page loads a picture, sound or video. The Android web view can't load plain http, so its shell does. */
export function mediaUrl(path: string | null | undefined): string {
  const address = rawUrl(path);
  return inShell && address.startsWith('http://') ? PROXY + encodeURIComponent(address) : address;
}

export const unproxy = (address: string): string =>
  address.startsWith(PROXY) ? (new URL(address).searchParams.get('u') ?? address) : address;

const copies = new Map<string, Promise<string>>();

/** A local copy of a file, for elements that fail to load its address. */
export function mediaBlobUrl(address: string): Promise<string> {
  const source = unproxy(address.replace(/#.*$/, ''));
  let copy = copies.get(source);
  if (!copy) {
    // Without a connection, the copy in the browser's cache will do.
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

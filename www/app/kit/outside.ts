import { straight } from '#common/messages/plaintext';
import { toast } from './toast';

/** Whether the native side has taken the address over. */
function byBridge(address: string, download: boolean): boolean {
  const bridge = window.QuorvexNative;
  if (!bridge?.openUrl) return false;
  try {
    bridge.openUrl(address, download);
    return true;
  } catch {
    return false;
  }
}

/** The scheme of an address as the browser reads it; nothing when it is that of the page itself, or would run in its name. */
function schemeOf(address: string): string | undefined {
  const scheme = address && URL.canParse(address, location.href) ? new URL(address, location.href).protocol : undefined;
  return scheme === 'javascript:' || scheme === 'vbscript:' ? undefined : scheme;
}

/** Opens an address outside the application. */
export function openOutside(address: string): void {
  const scheme = schemeOf(address);
  if (!scheme || scheme === 'data:') return;
  // A file that was decrypted here is this page's own, and whatever it holds would run as such.
  if (scheme === 'blob:') return void saveFile(address);
  if (!byBridge(address, false)) window.open(address, '_blank', 'noopener');
}

/** Saves the file behind an address, under the given name or its own. */
export async function saveFile(address: string, name = ''): Promise<void> {
  if (!schemeOf(address) || byBridge(address, true)) return;
  const { origin, protocol, pathname } = new URL(address, location.href);
  const ownName = name || decodeURIComponent(pathname.split('/').pop() ?? '');
  // Browsers keep a file's name only for addresses of the page's own origin, so others are saved from a copy.
  if (origin !== location.origin && protocol !== 'data:') {
    toast('Скачиваем файл…');
    const answer = await fetch(address).catch(() => null);
    if (!answer?.ok) return void window.open(address, '_blank', 'noopener');
    return download(await answer.blob(), ownName);
  }
  follow(address, ownName);
}

/** Saves a file that was made here, or is here already. */
export function download(file: Blob, name: string): void {
  const address = URL.createObjectURL(file);
  follow(address, name);
  setTimeout(() => URL.revokeObjectURL(address), 60_000);
}

function follow(address: string, name: string): void {
  const link = document.createElement('a');
  link.href = address;
  link.download = straight(name);
  link.click();
}

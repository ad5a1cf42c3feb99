import { straight } from '#common/messages/plaintext';
import { toast } from './toast';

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

/** The scheme of an address as the browser reads it; undefined for scripts and invalid addresses. */
function schemeOf(address: string): string | undefined {
  const scheme = address && URL.canParse(address, location.href) ? new URL(address, location.href).protocol : undefined;
  return scheme === 'javascript:' || scheme === 'vbscript:' ? undefined : scheme;
}

/** Opens an address outside the application. */
export function openOutside(address: string): void {
  const scheme = schemeOf(address);
  if (!scheme || scheme === 'data:') return;
  // A decrypted file has the origin of this page, and scripts in it would run with its rights. So it is saved instead.
  if (scheme === 'blob:') return void saveFile(address);
  if (!byBridge(address, false)) window.open(address, '_blank', 'noopener');
}

/** Saves the file behind an address. */
export async function saveFile(address: string, name = ''): Promise<void> {
  if (!schemeOf(address) || byBridge(address, true)) return;
  const { origin, protocol, pathname } = new URL(address, location.href);
  const ownName = name || decodeURIComponent(pathname.split('/').pop() ?? '');
  // Browsers ignore `download` for other origins, so such files are fetched first.
  if (origin !== location.origin && protocol !== 'data:') {
    toast('Скачиваем файл…');
    const answer = await fetch(address).catch(() => null);
    if (!answer?.ok) return void window.open(address, '_blank', 'noopener');
    return download(await answer.blob(), ownName);
  }
  follow(address, ownName);
}

/** Saves a file that is in memory. */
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

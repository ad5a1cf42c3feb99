import { straight } from '#core/plaintext';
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

/** An empty address would be that of the page itself. */
const isOpenable = (address: string): boolean =>
  !!address && URL.canParse(address, location.href) && new URL(address, location.href).protocol !== 'javascript:';

/** Opens an address outside the application. */
export function openOutside(address: string): void {
  if (!byBridge(address, false) && isOpenable(address)) window.open(address, '_blank', 'noopener');
}

/** Saves the file behind an address, under the given name or its own. */
export async function saveFile(address: string, name = ''): Promise<void> {
  if (byBridge(address, true) || !isOpenable(address)) return;
  let source = address;
  const { origin, protocol, pathname } = new URL(address, location.href);
  // Browsers keep a file's name only for addresses of the page's own origin, so others are saved from a copy.
  if (origin !== location.origin && protocol !== 'data:') {
    toast('Скачиваем файл…');
    const answer = await fetch(address).catch(() => null);
    if (!answer?.ok) return void window.open(address, '_blank', 'noopener');
    source = URL.createObjectURL(await answer.blob());
    setTimeout(() => URL.revokeObjectURL(source), 60_000);
  }
  const link = document.createElement('a');
  link.href = source;
  link.download = straight(name || decodeURIComponent(pathname.split('/').pop() ?? ''));
  link.click();
}

import type { AppRelease } from '#common/records/releases';
import { rawUrl } from '#core/address';
import { ls } from '#core/ls';
import { hasNative } from '#core/platform';
import { openOutside, saveFile } from '#kit/outside';
import { toast } from '#kit/toast';

/** The storage key of the release whose installation was started last. */
const TRIED = 'upd_tried';

/** Whether this release was already being installed, but the old one is still running. */
export const wasTried = ({ version_code }: AppRelease): boolean => ls.get(TRIED) === version_code;

/** Downloads a release and starts its installation. `show` gets the progress in percent, and a negative value after a failure. */
export function install({ url, version_code }: AppRelease, show?: (percent: number) => void): void {
  const address = rawUrl(url);
  if (hasNative('installApk')) {
    window.quorvexApkProgress = (percent) => {
      if (show) show(Math.round(percent));
      else if (percent < 0) toast('Не удалось скачать обновление');
    };
    ls.set(TRIED, version_code);
    try {
      window.QuorvexNative!.installApk!(address);
      if (!show) toast('Загружаем обновление…');
      return;
    } catch {}
  }
  if (hasNative('openUrl')) void saveFile(address);
  else openOutside(address);
}

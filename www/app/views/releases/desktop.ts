import type { DesktopRelease } from '#common/records/releases';
import { rawUrl } from '#core/address';
import { api } from '#core/api';
import { installedName } from '#core/device/version';
import { ls } from '#core/ls';
import { modal } from '#kit/dialog';
import { html } from '#kit/html';
import { openOutside } from '#kit/outside';
import { releaseCard } from './card';

/** The storage key of the version that the user has postponed. */
const SKIPPED = 'dupd_skip';

/** A number to compare versions by: "1.10.0" is greater than "1.9.0". */
export const versionValue = (version = ''): number =>
  [1_000_000, 1000, 1].reduce((sum, weight, at) => sum + weight * (Number(version.split('.')[at]) || 0), 0);

/** Offers a newer desktop application, which the user has to install by hand. Returns whether there is one. */
export async function offerDesktop(manual: boolean): Promise<boolean> {
  const release = await api.get<Partial<DesktopRelease>>('/api/app/desktop');
  const { version, url, size, changelog, mandatory } = release ?? {};
  if (!version || versionValue(version) <= versionValue(installedName())) return false;
  if (!manual && !mandatory && ls.get(SKIPPED) === version) return true;
  const download = { label: 'Скачать', value: true, cls: 'primary' } as const;
  const agreed = await modal<boolean>({
    title: mandatory ? 'Нужно обновить Vantiro' : 'Доступно обновление',
    html: html`
      ${releaseCard(`${version} для Windows`, size ? `${Math.round(size / 1_048_576)} МБ` : '', changelog)}
      <p class="update-how">Скачайте и запустите установщик — он обновит Vantiro, ваши чаты сохранятся.</p>`,
    buttons: mandatory ? [download] : [{ label: 'Позже', value: false }, download],
  });
  if (agreed) openOutside(rawUrl(url));
  else ls.set(SKIPPED, version);
  return true;
}

/*
 * Builds the card that presents a release, for the Android application and the desktop one.
 * `releaseCard` lays out ready texts and leaves out the empty ones, while `appCard` derives them
 * from a release and the installed version.
 */
import { fsize } from '#common/format';
import type { AppRelease } from '#common/records/releases';
import { installedCode, installedName } from '#core/device/version';
import { type Html, html } from '#kit/html';
import { logoSvg } from '#kit/logo';
import { wasTried } from './install';
import './releases.css';

/** Version, size and changes of a release. */
export const releaseCard = (version: string, facts: string, changelog?: string, warning?: string): Html => html`
  <div class="update-card">
    ${logoSvg(64)}<b>Vantiro ${version}</b>${facts && html`<small>${facts}</small>`}
    ${warning && html`<p class="update-warning">${warning}</p>`}
    ${changelog && html`<p class="update-news" tabindex="0">${changelog}</p>`}
  </div>`;

const NOT_TAKEN =
  'Похоже, прошлое обновление не установилось. Обычно так бывает, если APK подписан другим ключом (например, debug-сборка вместо release). Удалите приложение и установите новую версию заново — или выпустите APK, подписанный тем же ключом.';

export function appCard(release: AppRelease): Html {
  const { version_name, version_code, size, changelog } = release;
  // With 3.7.5 (57) installed, release 58 gives "у вас 3.7.5 (57) → новая 3.8.0 (58)". `trim`
  // removes the space that an empty installed name leaves.
  const step = `у вас ${`${installedName()} (${installedCode()})`.trim()} → новая ${version_name} (${version_code})`;
  return releaseCard(version_name, size ? `${step} · ${fsize(size)}` : step, changelog, wasTried(release) ? NOT_TAKEN : undefined);
}

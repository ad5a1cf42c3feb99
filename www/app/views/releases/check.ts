import type { AppRelease } from '#common/records/releases';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { installedCode } from '#core/device/version';
import { ls } from '#core/ls';
import { showError } from '#kit/actions';
import { modal } from '#kit/dialog';
import { toast } from '#kit/toast';
import { demandUpdate } from './blocker';
import { appCard } from './card';
import { offerDesktop } from './desktop';
import { install } from './install';

/** The storage key of the release that the user has postponed. It isn't offered again by itself. */
const SKIPPED = 'upd_skip';
/** The release that was already offered since the start. */
let offered = 0;

interface CheckOptions {
  /** The user has started the check, and gets a result in any case. */
  manual?: boolean;
  /** The newest release, if it is already known. */
  release?: AppRelease;
}

export async function checkUpdate({ manual = false, release }: CheckOptions = {}): Promise<void> {
  const computer = window.QuorvexNative?.isDesktop;
  if (!computer && !installedCode()) return void (manual && toast('Обновления устанавливаются в приложении для Android'));
  try {
    const found = computer ? await offerDesktop(manual) : await offerApp(manual, release);
    if (!found && manual) toast('У вас последняя версия ✓');
  } catch (error) {
    if (manual) showError(error);
  }
}

/** Offers a newer release unless the user has postponed it. Returns whether there is one. */
async function offerApp(manual: boolean, known?: AppRelease): Promise<boolean> {
  const release = known ?? (await api.get<AppRelease | null>('/api/app/latest'));
  if (!release || !(release.version_code > installedCode())) return false;
  bus.emit('update:available');
  if (release.mandatory) {
    demandUpdate(release);
    return true;
  }
  const code = release.version_code;
  if (!manual && (code === offered || code === ls.get(SKIPPED))) return true;
  offered = code;
  const agreed = await modal<boolean>({
    title: 'Доступно обновление',
    html: appCard(release),
    buttons: [
      { label: 'Позже', value: false },
      { label: 'Обновить', value: true, cls: 'primary' },
    ],
  });
  if (agreed) install(release);
  else ls.set(SKIPPED, code);
  return true;
}

import { type Limited, mostOf } from '#common/limits';
import { state } from '#core/state';
import { confirmDlg } from '#kit/dialog';
import { toast } from '#kit/toast';
import { openPremium } from '#screens';

/** Says that something belongs to the subscription, with a button that leads there. */
export async function offerPremium(title: string, text: string, button = 'Подробнее'): Promise<void> {
  if (await confirmDlg(title, text, button)) await openPremium();
}

const MORE: Record<Exclude<Limited, 'reactions'>, (most: number) => string> = {
  pinned: (most) => `закрепить до ${most} чатов`,
  folders: (most) => `создать до ${most} папок`,
};

/** Whether one more is allowed. If not, shows the limit, and whether the subscription raises it. */
export function hasRoom(what: keyof typeof MORE, count: number): boolean {
  const premium = state.me?.premium;
  if (count < mostOf(what, premium)) return true;
  if (premium) toast(`Можно ${MORE[what](mostOf(what, true))}`);
  else void offerPremium('Нужен Premium', `Без Premium можно ${MORE[what](mostOf(what))}. С Vantiro Premium — до ${mostOf(what, true)}.`);
  return false;
}

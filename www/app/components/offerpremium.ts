import { confirmDlg } from '#kit/dialog';
import { openPremium } from '#screens';

/** Says that something comes with the subscription, and leads there whoever wants to know more. */
export async function offerPremium(title: string, text: string, button = 'Подробнее'): Promise<void> {
  if (await confirmDlg(title, text, button)) await openPremium();
}

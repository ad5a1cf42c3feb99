import { ApiError, api } from '#core/api';
import { editMessage, findMessage } from '#core/loaded';
import type { Message } from '#core/types';
import { busy } from '#kit/actions';
import { pickFiles } from '#kit/files';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { isLocked, locked } from '../bubbles/locked';
import { addAttachments, clearTray } from '../composer/tray';
import type { Feature } from '../feature';
import { updateRow } from '../list/draw';
import type { ChatView } from '../view';

/** Buys what a message holds. A purchase is never repeated by itself, whatever becomes of its answer. */
async function unlockMessage(view: ChatView, { id }: Message): Promise<void> {
  try {
    const { media } = await api.post<Pick<Message, 'media'>>(`/api/messages/${id}/unlock`, {}, { once: true });
    editMessage(view.id, id as number, (message) => ({ ...message, media, unlocked: true }));
    haptic(30);
    const bought = findMessage(view.id, id as number);
    if (bought) updateRow(view, bought);
  } catch (error) {
    if (!(error instanceof ApiError && error.message.includes('Недостаточно'))) throw error;
    toast('Недостаточно рублей на балансе');
  }
}

/** Asks for the price, then for what is to be sold. */
async function offerForSale(view: ChatView): Promise<void> {
  const price = await (await import('../composer/askprice')).askPrice();
  const files = price ? await pickFiles('image/*,video/*', true) : [];
  if (!price || !files.length) return;
  // What opens only once can't be sold.
  if (view.attOpts.once) clearTray(view);
  addAttachments(view, files, { price });
}

export const feature: Feature = {
  covers: [{ when: isLocked, body: locked }],
  messageActs: { unlock: (view, message, button) => busy(button, () => unlockMessage(view, message)) },
  attachMenu: [
    {
      key: 'paid',
      icon: 'star',
      label: 'Платный пост',
      when: (view) => (view.isChannel ? view.isAdmin : view.withPerson),
      run: offerForSale,
    },
  ],
};

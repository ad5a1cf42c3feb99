/*
 * Covers locked media, unlocks them for money, and lets the user offer files for a price.
 * Unlocking runs from the purchase to the loaded message and then to its row. Offering runs from
 * the price to the files and then to the composer tray.
 */
import { filesOf } from '#common/messages/content';
import type { Message } from '#common/types';
import { buy, showRefusal } from '#components/pay';
import { editMessage, findMessage } from '#core/messages/loaded';
import { busy, showError } from '#kit/actions';
import { pickFiles } from '#kit/files';
import { haptic } from '#kit/touch';
import { isLocked, locked } from '../bubbles/locked';
import { addAttachments, clearTray } from '../composer/tray';
import type { Feature } from '../feature';
import { updateRow } from '../list/draw';
import type { ChatView } from '../view';

/** Pays for a message's media and shows them. */
async function unlockMessage(view: ChatView, message: Message): Promise<void> {
  const { id } = message;
  try {
    const { media } = await buy<Pick<Message, 'media'>>(`/api/messages/${id}/unlock`, filesOf(message));
    // The update builds a new object from the loaded message, so `message` in this function still
    // has its old `media`.
    editMessage(view.id, id as number, (message) => ({ ...message, media, unlocked: true }));
    haptic(30);
    // Read again for that reason: drawing `message` would show the state before the purchase. If
    // it is no longer loaded, there is no row to update.
    const bought = findMessage(view.id, id as number);
    if (bought) updateRow(view, bought);
  } catch (error) {
    showRefusal(error);
  }
}

/** Asks for the price, then for the files. */
async function offerForSale(view: ChatView): Promise<void> {
  const price = await (await import('../composer/askprice')).askPrice(view.isChannel);
  const files = price ? await pickFiles('image/*,video/*', true) : [];
  // A price of 0 or none leaves `files` empty without opening the picker. Both cases stop here,
  // before the tray is touched.
  if (!price || !files.length) return;
  // View-once media can't be sold.
  if (view.writing.options.once) clearTray(view);
  addAttachments(view, files, { price });
}

export const feature: Feature = {
  covers: [{ when: isLocked, body: locked }],
  messageActs: { unlock: (view, message, button) => busy(button, () => unlockMessage(view, message)) },
  attachMenu: [
    {
      key: 'paid',
      icon: 'star',
      label: 'Платная публикация',
      // In a channel this takes an admin; elsewhere the chat must be with a person.
      when: (view) => (view.isChannel ? view.isAdmin : view.withPerson),
      run: (view) => offerForSale(view).catch(showError),
    },
  ],
};

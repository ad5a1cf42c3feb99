/*
 * Draws the gifts of a profile as a wall of tiles and keeps it current without a second request.
 * The loaded array is the shared state: tiles carry only ids, a tap looks its gift up there and
 * hands that same object to the opened gift, and the callbacks then change the array and the tiles
 * together.
 */
import type { OwnedGift } from '#common/types';
import * as answers from '#core/answers-more';
import { api, offlineError } from '#core/api';
import { onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { animEmoji } from '#kit/emoji';
import { $, each, fill, type Html, h, html } from '#kit/html';
import { openGift } from '#screens';
import { giftCard } from './gift';

const UNKNOWN = html`<span class="avatar g7" style="--sz:18px"><span class="av" aria-hidden="true">?</span></span>`;

const tile = (gift: OwnedGift): Html => html`
  <button type="button" class="${gift.hidden && 'veiled'}" data-act="open" data-id="${gift.id}">
    <span class="unseen">${gift.name || 'Подарок'}</span>${giftCard(gift, { size: 58, name: false, price: false, ribbon: gift.serial ? `#${gift.serial}` : undefined })}${gift.from ? avatar(gift.from, 18) : UNKNOWN}
  </button>`;

const nothing = (own: boolean): Html => html`
  <div class="empty">${animEmoji('🎁', 70)}<p>${own ? 'Здесь появятся подарки, которые вам отправят' : 'Подарков пока нет'}</p></div>`;

/**
 * The gifts in a profile, or null when they are private. On the `own` shelf they can be sold, passed on and hidden. `onGone` is called when
 * one has left.
 */
export async function giftsSection(userId: number, own: boolean, onGone?: () => void): Promise<HTMLElement | null> {
  // Being offline is thrown on to the caller, while any other failure becomes null and so looks
  // like a private shelf.
  const gifts = await api.get(`/api/users/${userId}/gifts`, { as: answers.ownedGifts }).catch((error) => {
    if (offlineError(error)) throw error;
    return null;
  });
  if (!gifts) return null;
  const shelf = h(html`<div></div>`);
  fill(shelf, gifts.length ? html`<div class="gift-wall">${each(gifts, tile)}</div>` : nothing(own));

  onActs(shelf, {
    open(button) {
      // `dataset` holds strings, so the id is converted before the strict comparison.
      const gift = gifts.find(({ id }) => id === Number(button.dataset.id))!;
      void openGift(gift, own, {
        gone() {
          // The gift has to leave the array before the length is tested: with one gift the length
          // becomes 0 and the empty text replaces the wall, with two only the tapped tile goes.
          gifts.splice(gifts.indexOf(gift), 1);
          if (gifts.length) button.remove();
          else fill(shelf, nothing(own));
          onGone?.();
        },
        // Reads `gift.hidden` at the moment of the call, so the tile follows the current value on
        // the shared object.
        veiled: () => $(`[data-id="${gift.id}"]`, shelf)?.classList.toggle('veiled', !!gift.hidden),
      });
    },
  });
  return shelf;
}

/*
 * Draws the shop's shelves of frames and wallpapers and handles the taps on them. A tap on an
 * owned article applies it, and a tap on any other starts the purchase. The worn frame is known
 * from the catalogue and kept on the server, while the wallpaper in use is a local setting. After
 * each completed action the caller's changed function brings the shelf up to date.
 */
import { coins } from '#common/money';
import type { ShopCatalog, ShopItem } from '#common/records/shop';
import { celebrate } from '#components/celebrate';
import { agreeToBuy, buy } from '#components/pay';
import { keepMe } from '#core/account/me';
import { api } from '#core/api';
import { saveSettings, settings } from '#core/settings';
import { state } from '#core/state';
import { wish } from '#core/wishes';
import { type Act, busy } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { each, type Html, html } from '#kit/html';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';

/** An article of the shop: a tap buys it, or applies it if the user already has it. */
function good({ key, title, price }: ShopItem, picture: Html, { owned }: ShopCatalog, inUse: string | false): Html {
  // The label in inUse replaces the price and also marks the article as active. Only owned
  // articles get aria-pressed, which the tap handler later reads to learn whether the article is
  // in use.
  const own = owned.includes(key);
  return html`
    <button type="button" class="shop-good${inUse && ' active'}" data-act="good" data-id="${key}" ${own && html`aria-pressed="${!!inUse}"`}>
      ${picture}<span class="name">${title}</span><small>${inUse || (own ? 'Куплено' : coins(price))}</small>
    </button>`;
}

/**
 * Each frame is shown around the user's own avatar. The button for taking the frame off is there
 * only while one is worn.
 */
export const frameShelf = (catalogue: ShopCatalog): Html => html`
  <div class="shop-goods">${each(
    catalogue.items.filter(({ type }) => type === 'frame'),
    (item) => good(item, avatar({ ...state.me, frame: item.key }, 66), catalogue, catalogue.frame === item.key && 'Надета'),
  )}</div>
  ${catalogue.frame && html`<button type="button" class="btn wide shop-bare" data-act="bare">Снять рамку</button>`}`;

/** A value that isn't a valid background is dropped: it could add other properties. */
const paint = ({ css = '' }: ShopItem): string => (CSS.supports('background', css) ? `background:${css}` : '');

export const backgroundShelf = (catalogue: ShopCatalog): Html => html`
  <div class="shop-goods wide">${each(
    catalogue.items.filter(({ type }) => type === 'bg'),
    (item) =>
      good(
        item,
        html`<span class="shop-bg" style="${paint(item)}"><i></i><i></i></span>`,
        catalogue,
        settings.wallpaper === `shop:${item.key}` && 'Установлен',
      ),
  )}</div>`;

async function wear(frame: string | null): Promise<void> {
  const send = async () => {
    await api.post('/api/shop/equip', { frame });
    // The local user changes only after the server has accepted the frame; a failed request throws
    // before this.
    if (state.me) keepMe({ ...state.me, frame });
  };
  // The old frame is unknown: another device may have changed it.
  await wish('frame', { from: undefined, to: frame, send });
}

/**
 * A frame works as a switch: tapping the worn one takes it off. A wallpaper is only ever set, so
 * tapping the one in use sets it again.
 */
async function use({ key, type }: ShopItem, inUse: boolean): Promise<void> {
  if (type === 'frame') {
    await wear(inUse ? null : key);
    haptic(10);
  } else {
    saveSettings({ wallpaper: `shop:${key}` });
    toast('Фон чатов установлен');
  }
}

/** The actions for frames and wallpapers. `changed` redraws them. */
export function lookActs(catalogue: () => ShopCatalog, changed: () => Promise<void>): Record<string, Act> {
  // False means that the user declined. A failed purchase throws instead, so the celebration and
  // the message are not reached.
  const order = async (item: ShopItem): Promise<boolean> => {
    const { key, title, price } = item;
    if (!(await agreeToBuy(title, price))) return false;
    await buy('/api/shop/buy', item, { item: key }, changed);
    haptic(30);
    celebrate('✨', true);
    toast('Покупка совершена');
    return true;
  };
  return {
    good: (button) =>
      void busy(button, async () => {
        // Read at the time of the tap, because the catalogue is replaced by each new answer.
        const { items, owned } = catalogue();
        // The button was drawn from the catalogue, so its item is expected to be there.
        const item = items.find(({ key }) => key === button.dataset.id)!;
        if (owned.includes(item.key)) await use(item, button.ariaPressed === 'true');
        else if (!(await order(item))) return;
        await changed();
      }),
    bare: (button) =>
      void busy(button, async () => {
        await wear(null);
        await changed();
      }),
  };
}

/*
 * Shows a pack from the market in a sheet and lets the user buy it or add it for free. The pack is
 * loaded first, and the sheet opens only if the user still wants it by then. A successful purchase
 * announces the change on the bus and closes the sheet.
 */
import { plural, quoted } from '#common/format';
import { coins } from '#common/money';
import type { OpenMarketPack } from '#common/records/packmarket';
import { celebrate } from '#components/celebrate';
import { countText, packGrid } from '#components/packs';
import { agreeToBuy, buy } from '#components/pay';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { busy, onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { vb } from '#kit/names';
import { stillWanted } from '#kit/pages';
import { row } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openUser } from '#screens';
import { marketPack } from './records';
import './packmarket.css';

/**
 * The order matters: the author's own pack is named as such even if it also counts as owned, and a
 * price is shown only when neither applies.
 */
function buttonLabel({ owned, mine, price }: OpenMarketPack): Html | string {
  if (mine) return 'Это ваш набор';
  if (owned) return html`${icon('check', 20)}Набор у вас`;
  return price > 0 ? `Купить за ${coins(price)}` : 'Добавить бесплатно';
}

export async function openMarketPack(id: number): Promise<void> {
  // Must be taken before the request, so that it can tell afterwards whether the user has moved on
  // while the pack was loading.
  const wanted = stillWanted();
  const pack = await api.get(`/api/packmarket/${id}`, { as: marketPack }).catch(showError);
  // A failed request was already reported by showError() and leaves no pack to show.
  if (!pack || !wanted()) return;
  const { type, title, count, author, description, items, price, owned, fee, sales } = pack;
  const button = h(html`<button type="button" class="btn wide ${!owned && 'primary'}">${buttonLabel(pack)}</button>`);
  const { body, close } = sheet({
    title: `${title} · ${countText(count, type)}`,
    body: html`
      ${
        author &&
        html`<div class="market-author">${row(
          'author',
          html`<span class="line"><span class="name">${author.name}</span>${vb(author)}</span>`,
          {
            picture: avatar(author, 32),
            sub: `автор · ${plural(sales, 'покупка', 'покупки', 'покупок')}`,
          },
        )}</div>`
      }
      ${description && html`<p class="market-about">${description}</p>`}
      ${packGrid(items, type)}
      ${price > 0 && !owned && html`<p class="note market-share">${icon('heart', 16)} ${100 - fee}% от цены получит автор</p>`}`,
    foot: button,
  });

  const take = async () => {
    // A free pack is added without a question. A paid one needs consent first, and declining
    // leaves the sheet open.
    if (price > 0 && !(await agreeToBuy(title, price, countText(count, type)))) return;
    // Handed to buy() as the way to start over with current data: it closes this sheet and loads
    // the pack again, since the price and ownership shown here are fixed at opening.
    const renew = () => {
      close();
      return openMarketPack(id);
    };
    // Everything below depends on the purchase having gone through; if it throws, there is no
    // celebration, no event, and the sheet stays.
    await buy(`/api/packmarket/${id}/buy`, pack, {}, renew);
    haptic(30);
    if (price > 0) celebrate('✨', true);
    toast(price > 0 ? `Куплено: ${quoted(title)} 🎉` : `Набор ${quoted(title)} добавлен`);
    bus.emit('stickers:changed');
    close();
  };
  // With a pack the user already has, the button merely closes the sheet.
  button.onclick = () => (owned ? close() : void busy(button, take));
  onActs(body, {
    // The author's row is drawn only when there is an author, so this action can't be reached
    // without one.
    author() {
      close();
      void openUser(author!.id);
    },
  });
}

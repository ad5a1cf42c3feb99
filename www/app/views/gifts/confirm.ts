/*
 * Opens a sheet for one chosen gift with a caption field and a switch for anonymity, then orders
 * the gift when the button is pressed. The sheet, the button and the order all read the same
 * `gift` variable, which `renew` replaces with the newest catalogue record before it calls `draw`.
 * Renewal runs on gift news and from the callback given to `buy`. The caption and the switch lie
 * outside the redrawn parts, so they outlive a change of price.
 */
import { LENGTHS } from '#common/limits';
import { coins } from '#common/money';
import type { GiftCatalogItem, User } from '#common/types';
import { celebrate } from '#components/celebrate';
import { forgetCatalog, getCatalog, giftCard, onGiftNews, sellPct, tierLine } from '#components/gift';
import { buy, isShort, TOO_LITTLE } from '#components/pay';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { field } from '#kit/form';
import { $, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { stillWanted } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { flip, switchRow } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';

/** Asks for a message and sends the gift. */
export async function confirmGift(user: User, gift: GiftCatalogItem, onSent: () => void): Promise<void> {
  // Taken before the first wait and asked after it, so that no sheet opens once it is no longer
  // wanted.
  const isWanted = stillWanted();
  let share = await sellPct();
  if (!isWanted()) return;
  const { el, body, close, signal } = sheet({
    title: 'Подарок',
    full: true,
    body: html`
      <div class="gift-chosen"></div>
      <div class="gift-to">для ${avatar(user, 26)}<b class="name">${user.name}</b></div>
      ${field('message', 'Подпись (необязательно)', { max: LENGTHS.caption })}
      <div class="list gift-secret">${switchRow('anonymous', 'Анонимно', false, { sub: 'Ваше имя увидит только получатель' })}</div>
      <p class="note"></p>`,
    foot: html`<button type="button" class="btn primary wide"></button>`,
  });
  const button = $<HTMLButtonElement>('.sheet-foot > .btn', el)!;
  const draw = () => {
    const { name, price, tier, limit, left, retired } = gift;
    redraw(
      $('.gift-chosen', body)!,
      html`<div data-keep="${JSON.stringify(gift)}">
        ${giftCard(gift, { size: 130, cls: 'big', name: false, price: false })}
        <h3 class="gift-name">${name}</h3>
        ${tier && tier !== 'common' && tierLine(tier, limit ? ` · осталось ${left} из ${limit}` : '')}
      </div>`,
    );
    const text = `Получатель сможет оставить подарок в профиле или продать его за ${share}% стоимости.`;
    $('.note', body)!.textContent = `${limit ? 'Коллекционный подарок с уникальным номером. ' : ''}${text}`;
    fill(button, retired ? html`Больше не продаётся` : html`${icon('gift', 20)}Подарить за ${coins(price)}`);
  };
  draw();
  const renew = async () => {
    // A failed catalogue request becomes null, and the offer stays as it was shown.
    const now = await getCatalog().catch(() => null);
    share = await sellPct();
    if (!now || signal.aborted) return;
    // A gift that has left the catalogue keeps its last record and is marked as retired, so the
    // picture and name remain while the button says that it is no longer sold.
    gift = now.find(({ key }) => key === gift.key) ?? { ...gift, retired: true };
    draw();
  };
  onGiftNews(renew, signal);

  let anonymous = false;
  onActs(body, {
    anonymous(element) {
      anonymous = flip(element);
    },
  });
  const send = async () => {
    // Read at the press, because `renew` may have put another record in place since the sheet
    // opened.
    const { key, price, emoji } = gift;
    // This checks the known balance only: a request here would delay the order, and closing the tab right after the tap would
    // lose the gift.
    if (isShort(price)) return void toast(TOO_LITTLE);
    const message = $<HTMLInputElement>('[name="message"]', body)!.value.trim();
    // The remembered catalogue has to be dropped before `renew`, or `getCatalog` could give back
    // the same outdated offer.
    await buy('/api/gifts/send', gift, { to_user_id: user.id, gift: key, message, anonymous }, () => {
      forgetCatalog();
      return renew();
    });
    // Reached only after the order has gone through; until then the sheet and its caption stay.
    close();
    onSent();
    // The sale may have lowered the number left of a limited gift, so the remembered catalogue is
    // out of date.
    forgetCatalog();
    celebrate(emoji || '🎁', true);
    toast('Подарок отправлен 🎁');
  };
  button.addEventListener('click', () => void busy(button, send));
}

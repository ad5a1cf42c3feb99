import { celebrate } from '#components/celebrate';
import { forgetCatalog, giftCard, sellPct, tierLine } from '#components/gift';
import { canPay, payer } from '#components/pay';
import { coins } from '#core/format';
import type { GiftCatalogItem, User } from '#core/types';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { field } from '#kit/form';
import { $, html } from '#kit/html';
import { icon } from '#kit/icons';
import { stillWanted } from '#kit/pages';
import { flip, switchRow } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';

/** Asks for the words that go with a gift, and sends it. */
export async function confirmGift(user: User, gift: GiftCatalogItem, onSent: () => void): Promise<void> {
  const { key, name, price, tier, limit, left } = gift;
  const isWanted = stillWanted();
  const share = await sellPct();
  if (!isWanted()) return;
  const hint = limit
    ? 'Коллекционный подарок с уникальным номером — его можно перепродать на маркете.'
    : `Получатель сможет оставить подарок в профиле или продать его за ${share}% стоимости.`;
  const pay = payer();
  const { el, body, close } = sheet({
    title: 'Подарок',
    full: true,
    body: html`
      ${giftCard(gift, { size: 130, cls: 'big', name: false, price: false })}
      <h3 class="gift-name">${name}</h3>
      ${tier && tier !== 'common' && tierLine(tier, limit ? ` · осталось ${left} из ${limit}` : '')}
      <div class="gift-to">для ${avatar(user, 26)}<b class="name">${user.name}</b></div>
      ${field('message', 'Подпись (необязательно)', { max: 200 })}
      <div class="list gift-secret">${switchRow('anonymous', 'Анонимно', false, { sub: 'Ваше имя увидит только получатель' })}</div>
      <p class="note">${hint}</p>`,
    foot: html`<button type="button" class="btn primary wide">${icon('gift', 20)}Подарить за ${coins(price)}</button>`,
  });
  let anonymous = false;
  onActs(body, {
    anonymous(element) {
      anonymous = flip(element);
    },
  });
  const button = $<HTMLButtonElement>('.sheet-foot > .btn', el)!;
  const send = async () => {
    if (!(await canPay(price))) return;
    const message = $<HTMLInputElement>('[name="message"]', body)!.value.trim();
    await pay('/api/gifts/send', { to_user_id: user.id, gift: key, price, message, anonymous });
    close();
    onSent();
    forgetCatalog();
    celebrate(gift.emoji || '🎁', true);
    toast('Подарок отправлен 🎁');
  };
  button.addEventListener('click', () => void busy(button, send));
}

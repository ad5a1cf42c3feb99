/*
 * Shows one received gift in a sheet: its rarity, price, origin, date and words, and for its owner
 * the buttons to sell, pass on or hide it. Selling and passing on ask for a confirmation, wait for
 * the service, and only then close the sheet and call `gone`. Hiding goes through `wish`, and
 * `veiled` is called once the service has accepted the change. The owner's share is read before
 * the sheet opens and again on gift news, and the button, the question and the order all take
 * their sum from it.
 */
import { fullDate, quoted } from '#common/format';
import { coins, fmt } from '#common/money';
import { own } from '#common/own';
import type { OwnedGift } from '#common/types';
import { celebrate } from '#components/celebrate';
import { giftCard, onGiftNews, sellPct, tierLine } from '#components/gift';
import { pay } from '#components/pay';
import { pickUsers } from '#components/pickers';
import { api } from '#core/api';
import { wish, wished } from '#core/wishes';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { confirmDlg } from '#kit/dialog';
import { animEmoji } from '#kit/emoji';
import { $, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { stillWanted } from '#kit/pages';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { openUser } from '#screens';
import './gifts.css';

/** Called after a change, for the list that shows the gift. */
export interface GiftChanges {
  /** The gift was sold or given away. */
  gone(): void;
  /** The gift was hidden or shown again. */
  veiled(): void;
}

const FROM: Record<string, string> = { market: 'Продавец', auction: 'Продавец', transfer: 'Передал' };
/**
 * Stands in the place of a name when the giver is not known.
 */
const WITHOUT: Record<string, string> = { admin: 'Администрация Vantiro', market: 'Куплен на маркете' };

/**
 * Builds the row about the origin. With a known giver it is a button that leads to the profile; a
 * market gift without one reads "От кого: Куплен на маркете" only if `FROM` lacks its origin, so
 * here the label is "Продавец". Unlisted origins give "От кого" and "Аноним".
 */
function giver({ acquired = '', from }: OwnedGift): Html {
  const label = html`<span class="grow">${own(FROM, acquired) ?? 'От кого'}</span>`;
  if (!from) return html`<div class="item">${label}<span class="value">${own(WITHOUT, acquired) ?? 'Аноним'}</span></div>`;
  return html`<button type="button" class="item" data-act="person">${label}${avatar(from, 22)}<span class="value">${from.name}${from.verified && icon('verified', 14)}</span></button>`;
}

/**
 * Serial 7 with a limit of 10 gives " · #7 из 10", and without a limit just " · #7". A gift
 * without a tier has no such line.
 */
const rarity = ({ tier, serial, limit }: OwnedGift): Html | undefined =>
  tier && tierLine(tier, serial ? ` · #${serial}${limit ? ` из ${limit}` : ''}` : '');

export async function openGift(gift: OwnedGift, mine: boolean, { gone, veiled }: GiftChanges): Promise<void> {
  const { id, name, price, message, created_at, from, on_market } = gift;
  // Names this change for both `wished` and `wish`. The id keeps one gift's pending change apart
  // from another's.
  const veil = `hidden gift ${id}`;
  const hidden = wished(veil, !!gift.hidden);
  const isWanted = stillWanted();
  // A visitor sees no sum, so nothing is requested for them.
  let share = mine ? await sellPct() : 0;
  if (!isWanted()) return;
  // The share is a percentage, so price times share is already in hundredths of a ruble: 9.99 × 80
  // = 799.2, rounded to 799, gives 7.99. A missing price counts as 0.
  const sum = () => Math.round((price || 0) * share) / 100;
  // While the gift is on the market, selling and passing on are left out, and hiding remains.
  const acts = html`
    ${
      !on_market &&
      html`<button type="button" class="btn primary wide" data-act="sell">${icon('coins', 20)}<span>Продать за ${coins(sum())}</span></button>
      <button type="button" class="btn" data-act="pass">${icon('send', 20)}Передать другу</button>`
    }<button type="button" class="btn" data-act="hide">${hidden ? 'Показать в профиле' : 'Скрыть из профиля'}</button>`;
  const { el, close, signal } = sheet({
    title: 'Подарок',
    full: true,
    body: html`
      ${giftCard(gift, { size: 140, cls: 'big', name: false, price: false })}
      <h3 class="gift-name">${name || 'Подарок'}</h3>
      ${rarity(gift)}
      <div class="list gift-facts">
        <div class="item"><span class="grow">Стоимость</span><span class="value gift-price">${animEmoji('💰', 16)}${fmt(price)}</span></div>
        ${giver(gift)}
        <div class="item"><span class="grow">Получен</span><span class="value">${fullDate(created_at)}</span></div>
      </div>
      ${message && html`<p class="gift-words">${quoted(message)}</p>`}`,
    foot: mine ? html`<div class="gift-acts">${acts}</div>` : undefined,
  });

  // Without the sell button, for a visitor or a gift on the market, there is no label to keep
  // current and nothing is listened to.
  const label = mine && $('[data-act="sell"] > span', el);
  if (label)
    onGiftNews(async () => {
      share = await sellPct();
      label.textContent = `Продать за ${coins(sum())}`;
    }, signal);

  const sell = async () => {
    // Fixed before the question is asked, so the order carries the sum that the owner agreed to
    // even if the share changes while the dialog is open.
    const price = sum();
    const question = `Вы получите ${coins(price)} (${share}% стоимости). Подарок исчезнет из профиля.`;
    if (!(await confirmDlg(`Продать ${quoted(name)}?`, question, 'Продать'))) return;
    // The sum that is celebrated comes from the service's answer, not from the local calculation.
    const { amount } = await pay<{ amount: number }>(`/api/gifts/${id}/convert`, { price });
    close();
    gone();
    celebrate(`+${coins(amount)}`);
    toast(`Продано: +${coins(amount)}`);
  };

  const pass = async () => {
    // A picker closed without a choice leaves `user` undefined, which ends the matter without a
    // word.
    const [user] = (await pickUsers({ title: 'Кому передать подарок?', multiple: false, onlyPeople: true })) ?? [];
    if (!user) return;
    const text = `Подарок перейдёт к ${user.name} и исчезнет из вашего профиля.`;
    if (!(await confirmDlg(`Передать ${quoted(name)}?`, text, 'Передать'))) return;
    await pay(`/api/gifts/${id}/transfer`, { to_user_id: user.id });
    close();
    gone();
    celebrate('🎁', true);
    toast('Подарок передан');
  };

  const hide = async () => {
    const send = async () => {
      await api.post(`/api/gifts/${id}/hide`, { hidden: !hidden });
      // The record changes before `veiled` is called, so a list that reads it there finds the new
      // state.
      gift.hidden = !hidden;
      veiled();
    };
    await wish(veil, { from: !!gift.hidden, to: !hidden, send });
    close();
  };

  onActs(el, {
    // `from` exists here, because `giver` draws this button only for a known giver.
    person() {
      close();
      void openUser(from!.id);
    },
    sell: (button) => void busy(button, sell),
    pass: (button) => void busy(button, pass),
    hide: (button) => void busy(button, hide),
  });
}

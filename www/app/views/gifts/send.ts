/*
 * Shows the gift shop for one recipient: a wall of gifts, tabs for their tiers, and the current
 * balance. `sendGift` loads the catalogue and, if needed, the balance before it opens the sheet.
 * From then on `catalog` and `shown` are the shared state: `draw` rebuilds tabs and wall from
 * them, and `filter` hides the cards of other tiers. A chosen gift goes on to `confirmGift`, and
 * the shop closes only when the gift has been sent.
 */
import { fmt } from '#common/money';
import type { GiftCatalogItem, GiftTier, User } from '#common/types';
import { getCatalog, giftCard, giftRibbon, onGiftNews } from '#components/gift';
import { balance, refreshBalance } from '#core/account/wallet';
import { bus } from '#core/bus';
import { onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { choices } from '#kit/choices';
import { animEmoji } from '#kit/emoji';
import { $, $$, each, type Html, html } from '#kit/html';
import { stillWanted } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { sheet } from '#kit/sheet';
import { haptic } from '#kit/touch';
import { confirmGift } from './confirm';
import '#components/paylook';
import './gifts.css';

/**
 * The order here is the order of the tabs.
 */
const TABS: [tier: GiftTier, label: string][] = [
  ['limited', 'Коллекционные'],
  ['legendary', 'Легендарные'],
  ['epic', 'Эпические'],
  ['rare', 'Редкие'],
  ['common', 'Обычные'],
];

/**
 * With a limit of 5 and 0 left this is false. Without a limit `left` does not matter, and a
 * limited gift that lacks the number counts as sold out.
 */
const isLeft = ({ limit, left, retired }: GiftCatalogItem): boolean => !retired && (!limit || !!left);

const noGifts = html`<div class="empty">${animEmoji('🎁', 64)}<h3>Подарков пока нет</h3><p>Скоро здесь появятся новые подарки</p></div>`;

/** A gift to choose from. `data-keep` leaves the element alone until the gift's record has changed. */
const choice = (gift: GiftCatalogItem): Html => html`
  <button type="button" data-act="choose" data-id="${gift.key}" data-tier="${gift.tier}" data-keep="${JSON.stringify(gift)}" ${!isLeft(gift) && html`disabled`}>
    ${giftCard(gift, { size: 62, ribbon: giftRibbon(gift) })}
  </button>`;

export async function sendGift(user: User, onDone?: () => void): Promise<void> {
  const isWanted = stillWanted();
  const found = await getCatalog(true).catch(showError);
  if (!found) return;
  let catalog = found;
  if (balance === null) await refreshBalance();
  if (!isWanted()) return;
  // Gifts that are merely sold out still open the shop, where they can't be pressed.
  if (!catalog.some(({ retired }) => !retired)) return void sheet({ title: 'Подарки', body: noGifts });

  const { body, close, signal } = sheet({
    title: 'Выберите подарок',
    full: true,
    body: html`
      <div class="pay-who">
        ${avatar(user, 52)}<div class="grow"><small>Подарок для</small><b class="name">${user.name}</b></div>
        <span class="gift-price">${animEmoji('💰', 18)}<span class="gift-have">${fmt(balance)}</span></span>
      </div>
      <div class="chips gift-tabs" role="radiogroup" aria-label="Какие подарки"></div>
      <div class="gift-wall"></div>`,
  });
  const tellBalance = (rubles: number) => {
    $('.gift-have', body)!.textContent = fmt(rubles);
  };
  bus.on('wallet:balance', tellBalance, { signal });
  const [tabs, wall] = [$('.gift-tabs', body)!, $('.gift-wall', body)!];
  let shown = 'all';
  // Cards are hidden rather than removed, so changing the tab needs no redrawing.
  const filter = () => {
    for (const card of $$('button', wall)) card.hidden = shown !== 'all' && card.dataset.tier !== shown;
  };
  const group = choices(tabs, (tier) => {
    shown = tier;
    filter();
  });
  const draw = () => {
    const present = [['all', 'Все'] as const, ...TABS.filter(([tier]) => catalog.some((gift) => gift.tier === tier))];
    // The last gift of the chosen tier may have gone. Without this step the whole wall would be
    // hidden, with no tab to show why.
    if (!present.some(([tier]) => tier === shown)) shown = 'all';
    redraw(
      tabs,
      html`${present.map(([tier, label]) => html`<button type="button" class="chip" role="radio" data-value="${tier}">${label}</button>`)}`,
    );
    // The new chips carry no mark of their own, so the choice is set again after they are drawn.
    group.choose(shown);
    redraw(wall, catalog.length ? html`${each(catalog, choice)}` : noGifts);
    // Comes after the wall, because newly drawn cards are not hidden yet.
    filter();
  };
  draw();
  // Limited gifts may sell out while the sheet is open.
  onGiftNews(async () => {
    // If the request fails, the catalogue that is on show stays.
    catalog = await getCatalog().catch(() => catalog);
    if (!signal.aborted) draw();
  }, signal);

  onActs(body, {
    choose({ dataset }) {
      // Looked up at the press, so the question starts from the newest record and not from the one
      // that the card was first drawn with.
      const gift = catalog.find(({ key }) => key === dataset.id);
      if (!gift) return;
      haptic(8);
      void confirmGift(user, gift, () => {
        close();
        onDone?.();
      });
    },
  });
}

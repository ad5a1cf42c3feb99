import { getCatalog, giftCard, giftRibbon } from '#components/gift';
import { fmt } from '#core/format';
import type { GiftCatalogItem, GiftTier, User } from '#core/types';
import { balance, refreshBalance } from '#core/wallet';
import { onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { choices } from '#kit/choices';
import { animEmoji } from '#kit/emoji';
import { $, $$, each, html } from '#kit/html';
import { stillWanted } from '#kit/pages';
import { sheet } from '#kit/sheet';
import { haptic } from '#kit/touch';
import { confirmGift } from './confirm';
import '#components/paylook';
import './gifts.css';

const TABS: [tier: GiftTier, label: string][] = [
  ['limited', 'Коллекционные'],
  ['legendary', 'Легендарные'],
  ['epic', 'Эпические'],
  ['rare', 'Редкие'],
  ['common', 'Обычные'],
];

const isLeft = ({ limit, left, retired }: GiftCatalogItem): boolean => !retired && (!limit || !!left);

function noGifts(): void {
  sheet({
    title: 'Подарки',
    body: html`<div class="empty">${animEmoji('🎁', 64)}<h3>Подарков пока нет</h3><p>Скоро здесь появятся новые подарки</p></div>`,
  });
}

export async function sendGift(user: User, onDone?: () => void): Promise<void> {
  const isWanted = stillWanted();
  const catalog = await getCatalog(true).catch(showError);
  if (!catalog) return;
  if (balance === null) await refreshBalance();
  if (!isWanted()) return;
  if (!catalog.some(({ retired }) => !retired)) return noGifts();

  const tabs = [['all', 'Все'] as const, ...TABS.filter(([tier]) => catalog.some((gift) => gift.tier === tier))];
  const { body, close } = sheet({
    title: 'Выберите подарок',
    full: true,
    body: html`
      <div class="pay-who">
        ${avatar(user, 52)}<div class="grow"><small>Подарок для</small><b class="name">${user.name}</b></div>
        <span class="gift-price">${animEmoji('💰', 18)}${fmt(balance)}</span>
      </div>
      <div class="chips gift-tabs" role="radiogroup" aria-label="Какие подарки">${tabs.map(
        ([tier, label]) =>
          html`<button type="button" class="chip" role="radio" aria-checked="${tier === 'all'}" data-value="${tier}">${label}</button>`,
      )}</div>
      <div class="gift-wall">${each(
        catalog,
        (gift, at) =>
          html`<button type="button" data-act="choose" data-at="${at}" ${!isLeft(gift) && html`disabled`}>${giftCard(gift, { size: 62, ribbon: giftRibbon(gift) })}</button>`,
      )}</div>`,
  });
  const cards = $$('.gift-wall > button', body);
  choices($('.gift-tabs', body)!, (tier) => {
    for (const [at, card] of cards.entries()) card.hidden = tier !== 'all' && catalog[at].tier !== tier;
  });
  onActs(body, {
    choose({ dataset }) {
      haptic(8);
      void confirmGift(user, catalog[Number(dataset.at)], () => {
        close();
        onDone?.();
      });
    },
  });
}

/*
 * Shows the market of sticker and emoji packs with a choice of type, an order and a search. The
 * three settings live in `type`, `sort` and `words`; every control changes its own variable and
 * reloads the shelf, whose request is built from all three. A press on a card opens the pack, and
 * another button leads to the user's own packs. The shelf is also loaded again when packs change
 * elsewhere.
 */
import { coins } from '#common/money';
import type { MarketPack } from '#common/records/packmarket';
import type { PackType } from '#common/types';
import { countText, TYPE } from '#components/packs';
import { payHero } from '#components/paylook';
import { api } from '#core/api';
import { debounce } from '#core/async';
import { bus } from '#core/bus';
import { onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { choices, segmented } from '#kit/choices';
import { $, each, type Html, html, none } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { searchField } from '#kit/remotelist';
import type { Tint } from '#kit/rows';
import { emptyState } from '#kit/states';
import { stickerEl } from '#media/sticker';
import { openCreator, openMarketPack } from '#screens';
import { marketPacks } from './records';
import './packmarket.css';

const SORTS = { top: 'Популярные', new: 'Новые', cheap: 'Дешевле' };
const TINTS: Tint[] = ['orange', 'cyan', 'violet', 'green', 'pink', 'blue'];

/**
 * Ownership is tested first, so a pack the user has shows the check mark in place of its price.
 */
function priceLabel({ owned, price }: MarketPack): Html {
  if (owned) return html`<span class="market-price own">${icon('check', 18)} Есть</span>`;
  return price > 0 ? html`<span class="market-price">${coins(price)}</span>` : html`<span class="market-price free">Бесплатно</span>`;
}

function card(pack: MarketPack): Html {
  const { id, type, title, count, animated, sample, author } = pack;
  // How many samples a card shows and how large they are: up to six small emoji or up to four
  // larger stickers. A pack with fewer samples shows what it has.
  const [most, size] = type === 'emoji' ? [6, 34] : [4, 54];
  // The tint depends on the id alone, so a pack keeps its colour in any order or search. With six
  // tints, id 14 gives 14 % 6 = 2, which is "violet".
  return html`
    <button type="button" class="market-pack ${TINTS[id % TINTS.length]}" data-act="open" data-id="${id}">
      <span class="market-art ${type}">${each(sample.slice(0, most), (sticker) => stickerEl(sticker, { size, play: false }))}</span>
      <span class="name">${title}</span><small>${countText(count, type)}${animated && ' · анимация'}</small>
      ${author && html`<span class="market-by">${avatar(author, 18)}<span class="name">${author.name}</span></span>`}
      ${priceLabel(pack)}
    </button>`;
}

/**
 * `type` is only the starting choice. The parameter is reassigned when the user switches, so later
 * requests follow the switch and not the original argument.
 */
export function openPackMarket(type: PackType = 'stickers'): void {
  const { el, signal } = page({
    transparentHead: true,
    body: html`
      <div class="page-body">
        ${payHero(none, 'Стикеры и эмодзи от авторов', 'Покупайте наборы — автор получает 95% стоимости. Создавайте свои и продавайте.', 'low')}
        <button type="button" class="btn market-own" data-act="own">${icon('plus', 20)}Мои наборы</button>
        ${segmented(
          'Что в наборах',
          Object.entries(TYPE).map(([value, { title }]) => ({ value, label: title })),
          type,
        )}
        <div class="market-search">${searchField('Поиск наборов')}</div>
        <div class="chips" role="radiogroup" aria-label="Порядок">${Object.entries(SORTS).map(
          ([value, label]) =>
            html`<button type="button" class="chip" role="radio" data-value="${value}" aria-checked="${value === 'top'}">${label}</button>`,
        )}</div>
        <div class="market-shelf"></div>
      </div>`,
  });
  el.ariaLabel = 'Стикеры и эмодзи от авторов';
  const input = $<HTMLInputElement>('.search > input', el)!;
  // Has to agree with the chip that the markup above marks as checked, or the first list would not
  // match the order shown.
  let sort = 'top';
  let words = '';

  const box = $('.market-shelf', el)!;
  const shelf = remote<MarketPack[]>(box, {
    // Reads the settings anew on each load, so a reload needs no arguments for them. The words are
    // typed freely and must be encoded: "a&b" becomes "a%26b" and can't begin another parameter.
    load: () => api.get(`/api/packmarket?type=${type}&sort=${sort}&q=${encodeURIComponent(words)}`, { as: marketPacks, signal }),
    draw(packs) {
      // An empty shelf after a search means no match; without words it means there are no packs of
      // this type yet.
      const empty = emptyState('sticker', words ? 'Ничего не найдено' : 'Пока пусто', 'Создайте первый набор — и он появится здесь.');
      redraw(box, packs.length ? html`<div class="shop-goods wide">${each(packs, card)}</div>` : empty);
    },
    waits: html`<span class="spin"></span>`,
    signal,
  });
  // A changed type, order or search asks a different question, and these reloads pass true. The
  // reload after a bus event repeats the same question and does not.
  choices($('.segmented', el)!, (value) => {
    type = value as PackType;
    void shelf.reload(true);
  });
  choices($('.chips', el)!, (value) => {
    sort = value;
    void shelf.reload(true);
  });
  // Waits for a pause of 300 ms in typing, so a quickly typed word leads to one request and not
  // one per letter. The field is read when the wait is over, which gives its latest text.
  const search = debounce(300, () => {
    words = input.value.trim();
    void shelf.reload(true);
  });
  input.addEventListener('input', search);
  // A search may still be waiting when the page closes; without this it would reload a shelf that
  // is gone.
  signal.addEventListener('abort', search.cancel);
  bus.on('stickers:changed', () => void shelf.reload(), { signal });
  onActs(el, { own: () => void openCreator(), open: ({ dataset }) => void openMarketPack(Number(dataset.id)) });
}

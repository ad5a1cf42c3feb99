/*
 * Draws the service's own sticker packs as a shelf of cards and as a sheet for a single pack, and
 * adds or removes packs for the user. A press on a card's add button goes through packActs to
 * addPack, or to openStorePack if the pack is owned already; the sheet's button can end in addPack
 * as well. Labels and purchase judge a pack by the same two tests, needsPremium and then isFree,
 * which read the current state.me. After a successful change the code emits stickers:changed on
 * the bus.
 */
import { quoted } from '#common/format';
import { coins } from '#common/money';
import type { OpenStorePack, StorePack } from '#common/records/shop';
import { celebrate } from '#components/celebrate';
import { offerPremium } from '#components/offerpremium';
import { countText, packGrid } from '#components/packs';
import { agreeToBuy, buy } from '#components/pay';
import { paySection } from '#components/paylook';
import { sticker } from '#core/answers-more';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { all, type Fields, number, record, text } from '#core/records';
import { state } from '#core/state';
import { inTurn } from '#core/wishes';
import { type Act, busy, showError } from '#kit/actions';
import { each, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { stillWanted } from '#kit/pages';
import { row } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { stickerEl } from '#media/sticker';

const PACK: Fields<StorePack> = {
  id: number,
  title: text,
  count: number,
  cover: sticker,
  sample: all(sticker),
  price: number,
  my_price: number,
};
export const storePacks = all(record<StorePack>(PACK, ['id', 'price', 'my_price'], { title: '', count: 0, sample: [] }));
const openPack = record<OpenStorePack>(
  { ...(PACK as Fields<OpenStorePack>), stickers: all(sticker) },
  ['id', 'price', 'my_price', 'stickers'],
  {
    title: '',
    count: 0,
  },
);

/** Only subscribers can have this pack. */
const needsPremium = ({ premium, price }: StorePack): boolean => premium && price <= 0 && !state.me?.premium;
/**
 * A subscriber gets a premium pack free even when my_price is above zero. For anyone else a
 * my_price of 0 counts as free, so needsPremium has to be asked first, or a pack for subscribers
 * would pass as free.
 */
const isFree = ({ premium, my_price }: StorePack): boolean => my_price <= 0 || (premium && !!state.me?.premium);

const about = ({ count, premium }: StorePack): string => `${countText(count)}${premium ? ' · ⭐\u00A0Premium' : ''}`;

function packPrice(pack: StorePack): Html | string {
  if (pack.owned) return html`${icon('check', 16)}Добавлен`;
  if (needsPremium(pack)) return '⭐ Premium';
  return isFree(pack) ? 'Бесплатно' : coins(pack.my_price);
}

const card = (pack: StorePack): Html => html`
  <div class="item shop-pack">
    <span data-keep="${pack.id}">${pack.cover && stickerEl(pack.cover, { size: 74 })}</span>
    <span class="grow">
      <span class="shop-pack-head">
        <button type="button" data-act="open" data-id="${pack.id}">${pack.title}<small>${about(pack)}</small></button>
        <button type="button" class="btn small" data-act="add" data-id="${pack.id}">${packPrice(pack)}<span class="unseen">: ${pack.title}</span></button>
      </span>
      <span class="shop-pack-more">${each(pack.sample.slice(1, 5), (sticker) => stickerEl(sticker, { size: 38, play: false }))}</span>
    </span>
  </div>`;

/** The service's own packs, and the links to the market. */
export const packShelf = (packs: readonly StorePack[]): Html => html`
  <div class="list">
    ${row('market', 'Стикеры от авторов', { id: 'stickers', icon: 'sticker', tint: 'orange', sub: 'Покупайте и продавайте свои' })}
    ${row('market', 'Эмодзи от авторов', { id: 'emoji', icon: 'smile', tint: 'violet', sub: 'Свои эмодзи прямо в тексте' })}
  </div>
  ${paySection('Анимированные стикеры')}
  <p class="note shop-note">Наборы добавляются в панель стикеров в любом чате${state.me?.premium && ' · премиум-наборы для вас бесплатны'}</p>
  <div class="list">${each(packs, card)}</div>`;

/**
 * Adds a pack to the user's own. Returns false when they decline. `close` closes the pack's sheet when its price has
 * changed, before it opens again.
 */
async function addPack(pack: StorePack, close?: () => void): Promise<boolean> {
  const { id, title, count, my_price } = pack;
  // Ends without adding the pack, whatever comes of the offer; the user has to press again.
  if (needsPremium(pack)) {
    await offerPremium('Набор для Premium', 'Подключите Premium, чтобы пользоваться премиум-наборами бесплатно');
    return false;
  }
  // Only a pack with a price asks for consent. A refusal leaves the sheet open, since add closes
  // it only on true.
  if (!isFree(pack) && !(await agreeToBuy(title, my_price, countText(count)))) return false;
  // Reopens by id, so that the pack is fetched again with its present price.
  const renew = () => {
    close?.();
    bus.emit('stickers:changed');
    return openStorePack(id);
  };
  // The key is the one that remove uses too, so inTurn takes both as work on the same pack. If buy
  // fails, the error leaves the function here, and neither the toast nor the event below follows.
  await inTurn(`pack ${id}`, () => buy(`/api/stickers/store/${id}/add`, pack, {}, renew));
  haptic(30);
  if (!isFree(pack)) celebrate('✨', true);
  toast(`Набор ${quoted(title)} добавлен`);
  bus.emit('stickers:changed');
  return true;
}

export function packActs(find: (id: number) => StorePack): Record<string, Act> {
  return {
    add: (button) =>
      void busy(button, async () => {
        // Looks the pack up at the press, not when the card was drawn, so find can return one that
        // has become owned meanwhile.
        const pack = find(Number(button.dataset.id));
        await (pack.owned ? openStorePack(pack.id) : addPack(pack));
      }),
  };
}

/**
 * Takes the cases in the same order as packPrice, so that the card and the sheet agree on a pack.
 */
function footLabel(pack: StorePack): string {
  if (pack.owned) return 'Убрать из моих стикеров';
  if (needsPremium(pack)) return '⭐ Доступно с Premium';
  return isFree(pack) ? `Добавить ${countText(pack.count)}` : `Купить за ${coins(pack.my_price)}`;
}

export async function openStorePack(id: number): Promise<void> {
  // Taken before the request, so that an answer that comes after the user has moved on opens no
  // sheet.
  const wanted = stillWanted();
  const pack = await api.get(`/api/stickers/store/${id}`, { as: openPack }).catch(showError);
  if (!pack || !wanted()) return;
  const button = h(html`<button type="button" class="btn wide ${!pack.owned && 'primary'}">${footLabel(pack)}</button>`);
  const { close } = sheet({
    title: pack.title,
    body: html`<p class="note shop-note">${about(pack)}</p>${packGrid(pack.stickers)}`,
    foot: button,
  });
  const remove = async () => {
    await inTurn(`pack ${id}`, () => api.del(`/api/stickers/packs/${id}`));
    bus.emit('stickers:changed');
    toast('Набор убран');
    close();
  };
  const add = async () => {
    if (await addPack(pack, close)) close();
  };
  // Both ways close the sheet when they succeed, so the label isn't redrawn after adding or
  // removing.
  button.onclick = () => void busy(button, pack.owned ? remove : add);
}

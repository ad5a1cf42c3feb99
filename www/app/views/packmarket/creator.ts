/*
 * Shows the user's own packs with their total earnings and lets them create a new pack or open one
 * for editing. One answer from the server feeds the whole page: content() draws it, and its
 * Premium flag is kept aside for create(). Creating a pack announces the change on the bus, which
 * reloads this list, and then opens the editor on the new pack. The same reload follows a change
 * of the wallet balance.
 */
import { LENGTHS } from '#common/limits';
import { coins } from '#common/money';
import type { CreatorPack, CreatorPacks } from '#common/records/packmarket';
import type { PackType } from '#common/types';
import { offerPremium } from '#components/offerpremium';
import { countText, TYPE } from '#components/packs';
import { paySection } from '#components/paylook';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { resender } from '#core/net/resend';
import { busy, onActs } from '#kit/actions';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $, each, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { row } from '#kit/rows';
import { stickerEl } from '#media/sticker';
import { editPack } from './editor';
import { creatorPacks } from './records';
import './packmarket.css';

const SIGN: Record<PackType, IconName> = { stickers: 'sticker', emoji: 'smile' };

/**
 * Joins the parts with dots and leaves out those that don't apply. A published pack with price 0
 * and no sales reads "в продаже · бесплатно" with nothing about earnings, while the moderator's
 * mark is added at the end whether the pack is listed or not.
 */
function standing({ type, count, listed, price, sales, earned, banned }: CreatorPack): string {
  const offered = listed ? `в продаже · ${price > 0 ? coins(price) : 'бесплатно'}` : 'не опубликован';
  const sold = sales ? ` · продаж: ${sales} · +${coins(earned)}` : '';
  return `${TYPE[type].title} · ${countText(count, type)} · ${offered}${sold}${banned ? ' · снят модератором' : ''}`;
}

/**
 * The row carries the pack's id, which the `edit` action reads back from the button. A pack
 * without a cover gets the icon of its type instead.
 */
const packRow = (pack: CreatorPack): Html =>
  row('edit', html`<span class="name">${pack.title}</span>`, {
    id: pack.id,
    sub: standing(pack),
    picture: pack.cover
      ? stickerEl(pack.cover, { size: 40, play: false })
      : html`<span class="market-cover">${icon(SIGN[pack.type], 28)}</span>`,
  });

/**
 * `locked` only changes the look. The button still works, because create() answers the press with
 * the offer of Premium.
 */
const start = (type: PackType, label: string, text: string, locked = false): Html => html`
  <button type="button" class="shop-good${locked && ' market-locked'}" data-act="create" data-type="${type}">
    <span class="tile ${type === 'emoji' ? 'violet' : 'orange'}">${icon(SIGN[type], 20)}</span><span class="name">${label}</span><small>${text}</small>
  </button>`;

/**
 * Both percentages come from the one `fee`, so they add up to 100: a fee of 5 shows as 95% for the
 * author and 5% for the service.
 */
const content = ({ total_earned, fee, premium, packs }: CreatorPacks): Html => html`
  <div class="market-earned">
    <span>Заработано на продажах</span><b>${coins(total_earned)}</b>
    <small>Вы получаете ${100 - fee}% от каждой продажи, ${fee}% — комиссия Vantiro. Деньги приходят в кошелёк сразу.</small>
  </div>
  <div class="shop-goods wide market-start">
    ${start('stickers', 'Набор стикеров', 'PNG, WEBP, GIF, WEBM, TGS')}
    ${start('emoji', 'Набор эмодзи', premium ? 'Эмодзи прямо в тексте' : '⭐ Нужен Premium', !premium)}
  </div>
  ${paySection('Мои наборы', String(packs.length))}
  <div class="list">${
    packs.length ? each(packs, packRow) : html`<div class="item"><span class="grow">Пока нет наборов — создайте первый</span></div>`
  }</div>`;

/**
 * Resolves with null on cancel and with an empty string when only spaces were typed. The caller
 * treats both as "don't create".
 */
const askName = (type: PackType): Promise<string | null> =>
  modal({
    title: type === 'emoji' ? 'Новый набор эмодзи' : 'Новый набор стикеров',
    html: field('title', 'Название набора', { max: LENGTHS.pack }),
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Создать', cls: 'primary', collect: (dialog) => $<HTMLInputElement>('input', dialog)!.value.trim() },
    ],
  });

/** The page with the user's own packs and their earnings. */
export function openCreator(): void {
  const { el, signal } = page({ title: 'Мои наборы', body: html`<div class="page-body"></div>` });
  // Shared by every creation on this page, so a second try with the same title and type meets the
  // same resender.
  const resend = resender();
  // Stays false until the first answer, and is renewed with each draw, so buying Premium takes
  // effect here once the list is reloaded.
  let premium = false;
  const body = $('.page-body', el)!;
  const list = remote<CreatorPacks>(body, {
    load: () => api.get('/api/creator/packs', { as: creatorPacks, signal }),
    draw(answer) {
      premium = answer.premium;
      redraw(body, content(answer));
    },
    waits: html`<span class="spin"></span>`,
    signal,
  });
  // A sale changes the balance.
  for (const change of ['stickers:changed', 'wallet:balance'] as const) bus.on(change, () => void list.reload(), { signal });

  const create = async (type: PackType) => {
    // Checked before the name is asked for, so that nobody types a title only to be stopped
    // afterwards.
    if (type === 'emoji' && !premium) {
      const text = 'С Premium вы сможете создавать свои эмодзи (в том числе анимированные) и продавать их.';
      return offerPremium('Свои эмодзи — с Premium', text, 'Premium');
    }
    const title = await askName(type);
    if (!title) return;
    // The title and type are given to the resender as the content of the request, and the key it
    // hands back goes out with them. A failure here leaves by exception, so no event is sent and
    // no editor opens.
    const { id } = await resend([title, type], (key) => api.post<CreatorPack>('/api/creator/packs', { title, type, key }));
    // Sent before the editor opens, so the list underneath already loads the new pack.
    bus.emit('stickers:changed');
    editPack(id);
  };
  // Creation counts as busy from the press to the end, with the dialog included. Opening the
  // editor has nothing to wait for and needs no such cover.
  onActs(el, {
    create: (button) => void busy(button, () => create(button.dataset.type as PackType)),
    edit: ({ dataset }) => editPack(Number(dataset.id)),
  });
}

/*
 * Draws one row of the wallet's history from an operation. The kind is looked up in a table that
 * supplies label, icon and colour, and gaps in an entry are filled from defaults or from the
 * direction of the money. The other person's name, if there is one to show, takes the place of the
 * label as the title.
 */
import { ago } from '#common/format';
import { coins } from '#common/money';
import { own } from '#common/own';
import type { WalletOperation } from '#common/types';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { facts } from '#kit/rows';

/**
 * For incoming and outgoing money. A kind that uses `IN` in the table keeps that colour even when
 * the money goes out.
 */
const [IN, OUT] = ['#34c759', '#8e8e93'];

/** Label and icon of each kind of operation, and its colour unless the direction decides. */
const KINDS: Record<string, [label: string, icon?: IconName, colour?: string]> = {
  fx: ['Обмен валют', 'refresh', '#5856d6'],
  token: ['Создание монеты', 'coins', '#ff9f0a'],
  token_trade: ['Монеты', 'coins', '#ff9f0a'],
  token_fee: ['Комиссия за монеты'],
  token_order: ['Заявка на монеты'],
  p2p: ['P2P-сделка', 'users', '#26a17b'],
  p2p_hold: ['P2P: заморозка', 'lock', '#26a17b'],
  tip: ['Чаевые', 'heart'],
  shop: ['Магазин', 'bag'],
  market_buy: ['Маркет: покупка', 'gavel'],
  market_sale: ['Маркет: продажа', 'gavel'],
  market_fee: ['Комиссия маркета', 'gavel'],
  bid_hold: ['Ставка на аукционе', 'gavel'],
  giveaway: ['Розыгрыш', 'gift'],
  giveaway_win: ['Выигрыш в розыгрыше', 'gift'],
  gift_sell: ['Продажа подарка', 'coins'],
  channel_sub: ['Подписка на канал', 'star'],
  channel_sub_income: ['Доход от подписки', 'star'],
  paid_content: ['Платная публикация', 'star'],
  paid_content_income: ['Доход от публикации', 'star'],
  transfer: ['Перевод', 'send'],
  gift: ['Подарок', 'gift', '#ff2d55'],
  donate: ['Поддержка', 'heart'],
  donation: ['Поддержка'],
  bot_payment: ['Оплата в боте', 'bot'],
  bonus: ['Промокод', 'sparkles'],
  admin: ['Администрация', 'shield'],
  refund: ['Возврат', 'refresh', '#5ac8fa'],
  premium: ['Vantiro Premium', 'verified', '#af52de'],
  topup: ['Пополнение', 'plus', '#007aff'],
  withdraw: ['Вывод средств', 'download', '#ff9500'],
  clip_penalty: ['Штраф за клип', 'shield'],
  clip_earn: ['Публикация клипа', 'video', IN],
  earn: ['Заработок в общем чате', 'chat', IN],
  referral: ['Приглашение друга', 'addUser', '#30b0c7'],
  project_donation: ['Поддержка Vantiro', 'heartFill', '#ff6a00'],
};

/** These have no person on the other side: the money comes from the service or goes to a bank. */
const IMPERSONAL = ['earn', 'withdraw', 'topup'];

/**
 * The colour is passed as a custom property, so the styles decide where it appears.
 */
export const roundTile = (name: IconName, colour: string): Html =>
  html`<span class="tile round" style="--c:${colour}">${icon(name, 22)}</span>`;

/** A long comment would push the time out of sight. */
const short = (text = ''): string => (text.length > 60 ? `${text.slice(0, 60).trimEnd()}…` : text);

/**
 * The direction alone chooses between plus and minus, so `amount` is expected without a sign.
 */
export function operationRow({ kind, incoming, amount, comment, created_at, other }: WalletOperation): Html {
  // Defaults apply to each missing place: "tip" has an icon but no colour, so the direction
  // decides it, and "token_fee" has neither, so it also gets the coins icon. A kind that isn't in
  // the table becomes "Операция" with both defaults.
  const [label, sign = 'coins', colour = incoming ? IN : OUT] = own(KINDS, kind) ?? ['Операция'];
  // With a name as the title, the label moves to the small line unless a comment stands there: a
  // transfer from Anna without a comment reads "Анна" and below it "Перевод".
  const title = other && !IMPERSONAL.includes(kind) ? other.name : label;
  return html`
    <div class="item">
      ${roundTile(sign, colour)}
      <span class="grow"><span class="name">${title}</span><small>${facts(short(comment) || label, ago(created_at))}</small></span>
      <span class="wallet-sum ${incoming && 'in'}">${incoming ? '+' : '−'}${coins(amount)}</span>
    </div>`;
}

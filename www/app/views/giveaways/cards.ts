/*
 * Builds the markup for a giveaway: the card while it runs or after its draw, and the separate
 * card that lists the winners. Both get the prize's emoji and wording from `giveawayPrize` and
 * their top from `head`. Nothing is kept between calls and no presses are handled here; the
 * buttons carry `data-act` for whoever shows the card. Missing fields get defaults, so an
 * incomplete record can still be drawn.
 */
import { plural, pluralForm, quoted } from '#common/format';
import { fmt } from '#common/money';
import { own } from '#common/own';
import type { GiveawayMedia, User } from '#common/types';
import { avatar } from '#kit/avatar';
import { animEmoji } from '#kit/emoji';
import { colour, type Html, html } from '#kit/html';
import type { Taking } from './taking';
import './giveaways.css';

/**
 * The keys also decide which kinds are known; `kindOf` looks a kind up here.
 */
const SIGNS: Record<string, string> = { coins: '💰', premium: '⭐', gift: '🎁' };

/** Unknown kinds are shown as money. */
const kindOf = ({ kind }: GiveawayMedia): string => (own(SIGNS, kind) ? kind! : 'coins');

/** The emoji, name and colours of the prize. */
function giveawayPrize(giveaway: GiveawayMedia): { emoji: string; line: string; colors?: string[] } {
  const { prize, prize_info: info = {} } = giveaway;
  const kind = kindOf(giveaway);
  if (kind === 'premium') return { emoji: '⭐', line: `Premium на ${plural(info.months ?? 1, 'месяц', 'месяца', 'месяцев')}` };
  if (kind === 'coins') return { emoji: '💰', line: `${fmt(prize)} ${pluralForm(prize ?? 0, 'рубль', 'рубля', 'рублей')}` };
  // Colours come with the record and end up in a style attribute, so each must first get through
  // `colour`, and what it rejects is dropped.
  const colors = (Array.isArray(info.bg) ? info.bg : []).map(colour).filter((one) => one !== null);
  // Both colours are needed. From one good and one bad entry a single colour is left, and the card
  // goes without a style.
  return { emoji: info.emoji || '🎁', line: `Подарок ${quoted(info.name ?? '')}`, colors: colors.length === 2 ? colors : undefined };
}

const DAY = 86_400_000;
const HOUR = 3_600_000;

/** The time until the draw. */
export function timeLeft(until: number, now = Date.now()): string {
  // A draw that is overdue counts as 0, which the last line lifts to 1 minute.
  const left = Math.max(0, until - now);
  // Rounded up, so the card never promises less time than there is: 24 hours and 1 ms read as 2
  // days. Exactly 24 hours are not more than a day and read as 24 hours.
  if (left > DAY) return plural(Math.ceil(left / DAY), 'день', 'дня', 'дней');
  if (left > HOUR) return plural(Math.ceil(left / HOUR), 'час', 'часа', 'часов');
  return plural(Math.max(1, Math.ceil(left / 60_000)), 'минута', 'минуты', 'минут');
}

/**
 * Only the text for `none` belongs to a button that can be pressed; the card disables it for the
 * other two.
 */
const BUTTONS: Record<Taking, string> = {
  none: 'Участвовать',
  joined: 'Вы участвуете ✓',
  left: 'Вы вышли из чата — участие отменено',
};

/**
 * Draws the coloured top with a sign, a word and, for more than one winner, a chip such as ×3.
 */
function head(giveaway: GiveawayMedia, sign: string, word: string): Html {
  const { colors } = giveawayPrize(giveaway);
  const { winners = 1 } = giveaway;
  return html`<div class="prize-head of-${kindOf(giveaway)}" ${colors && html`style="--gv:${colors.join()}"`}>${animEmoji(sign, 76)}<span class="m-chip">${word}</span>${
    winners > 1 && html`<span class="m-chip">×${winners}</span>`
  }</div>`;
}

/**
 * Indexed by place from 0. Past the third there is no entry, and the callers put in their own
 * sign.
 */
const MEDALS = ['🥇', '🥈', '🥉'];

/** The card of a giveaway. Without `taking`, it has no button. */
export function giveawayHtml(giveaway: GiveawayMedia, taking?: Taking): Html {
  const { winners = 1, title, count = 0, ends_at = 0, result = [] } = giveaway;
  const { emoji, line } = giveawayPrize(giveaway);
  const done = giveaway.status === 'done';
  const who = `${plural(winners, 'победитель', 'победителя', 'победителей')} ${winners > 1 ? 'получат' : 'получит'}`;
  // Shown only once the giveaway is done, where an empty result means that nobody took part.
  const names = result.length
    ? html`<div class="prize-winners">${result.map(({ name }, i) => html`<span><i>${MEDALS[i] ?? '🏅'}</i><span class="name">${name}</span></span>`)}</div>`
    : html`<p>Участников не было</p>`;
  return html`<div class="prize">
    ${head(giveaway, done ? '🏆' : emoji, done ? 'Итоги розыгрыша' : 'Розыгрыш')}
    <h4 aria-level="2">${title || 'Розыгрыш'}</h4><p>${who} <b>${line}</b></p>
    ${
      done
        ? names
        : html`<div class="prize-sums"><span><b>${fmt(count)}</b>Участники</span><span><b>${timeLeft(ends_at)}</b>До итогов</span></div>
          ${taking && html`<button class="btn primary wide" data-act="join" ${taking !== 'none' && html`disabled`}>${BUTTONS[taking]}</button>`}`
    }
  </div>`;
}

/**
 * Places after the third show their number: index 3 gives 4. The user's id goes along for the
 * handler of the press.
 */
const winnerRow = (user: User, i: number): Html => html`
  <button data-act="winner" data-user="${user.id}"><i>${MEDALS[i] ?? i + 1}</i>${avatar(user, 34)}<span class="grow"><span class="name">${
    user.name || 'Пользователь'
  }</span>${user.username && html`<small>@${user.username}</small>`}</span></button>`;

/** The card with the winners. */
export function giveawayResultHtml(giveaway: GiveawayMedia): Html {
  // The list and the count may come under either of two names. With `??` a count of 0 entries is
  // kept and does not fall through to `count`.
  const winners = giveaway.winners_list ?? giveaway.result ?? [];
  const entries = giveaway.entries ?? giveaway.count ?? 0;
  const { emoji, line } = giveawayPrize(giveaway);
  // The top is drawn as if for one winner, which leaves out its ×N chip; the last line tells how
  // many there are.
  return html`<div class="prize">
    ${head({ ...giveaway, winners: 1 }, '🏆', 'Итоги розыгрыша')}
    <h4 aria-level="2">${giveaway.title || 'Розыгрыш'}</h4><p>${animEmoji(emoji, 22)} Приз: <b>${line}</b></p>
    ${
      winners.length
        ? html`<div class="prize-winners">${winners.map(winnerRow)}</div>`
        : html`<p class="none">Участников не было — стоимость призов вернулась организатору</p>`
    }
    <p class="foot">${fmt(entries)} ${pluralForm(entries, 'участник', 'участника', 'участников')} · ${plural(winners.length, 'победитель', 'победителя', 'победителей')}</p>
  </div>`;
}

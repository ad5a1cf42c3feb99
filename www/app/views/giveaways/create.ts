/*
 * Opens the sheet in which a giveaway is put together, shows a live preview of its card, and
 * orders it. All choices are kept in `chosen`: the controls write to it and then call `paint`,
 * which renews the preview and the total on the button. `drawOptions` rebuilds the middle part for
 * the chosen kind of prize. Plans and gifts are loaded before the sheet opens and again by
 * `renew`, on gift news or when `buy` calls it, so prices are looked up at the time of use and not
 * stored with the choice.
 */
import { pluralForm } from '#common/format';
import { LENGTHS, MOST_OF } from '#common/limits';
import { coins, fmt, rublesOf } from '#common/money';
import type { Chat, GiftCatalogItem, GiveawayMedia, PremiumPlan } from '#common/types';
import { getCatalog, giftArt, giftColours, onGiftNews } from '#components/gift';
import { buy } from '#components/pay';
import { api } from '#core/api';
import { openTopics } from '#core/chats/opentopics';
import { busy, onActs } from '#kit/actions';
import { choices } from '#kit/choices';
import { animEmoji } from '#kit/emoji';
import { field } from '#kit/form';
import { $, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { giveawayHtml } from './cards';

type Kind = NonNullable<GiveawayMedia['kind']>;

/**
 * The last text is the title that a giveaway gets if none is typed.
 */
const KINDS: [kind: Kind, emoji: string, label: string, title: string][] = [
  ['coins', '💰', 'Рубли', 'Розыгрыш рублей'],
  ['premium', '⭐', 'Premium', 'Розыгрыш Premium'],
  ['gift', '🎁', 'Подарок', 'Розыгрыш подарков'],
];
const PRIZES = [10, 25, 50, 100, 250, 500];
const HOURS: [hours: number, label: string][] = [
  [1, '1 час'],
  [6, '6 часов'],
  [24, '1 день'],
  [72, '3 дня'],
  [168, 'Неделя'],
];

const chip = (value: number, label: string, on: boolean): Html =>
  html`<button class="chip${on && ' active'}" role="radio" aria-checked="${on}" data-value="${value}">${label}</button>`;

/** Opens the sheet that starts a giveaway in a group or channel. All prizes are paid for at once. */
export async function createGiveaway({ id }: Chat): Promise<void> {
  const getPlans = () => api.get<{ plans: PremiumPlan[] }>('/api/premium').then(({ plans }) => plans);
  // A list that can't be loaded is left empty, so a giveaway of money can still be started.
  let [plans, catalog] = await Promise.all([getPlans().catch((): PremiumPlan[] => []), getCatalog().catch((): GiftCatalogItem[] => [])]);
  // Limited gifts are left out here along with retired ones.
  const offered = (all: GiftCatalogItem[]) => all.filter(({ limit, retired }) => !limit && !retired);
  let gifts = offered(catalog);
  // The choices for all kinds are kept side by side, so changing the kind and coming back finds
  // the earlier one. The total begins at 3 × 50 = 150 rubles. Without any gifts `gift` is
  // undefined.
  const chosen = { kind: 'coins' as Kind, prize: 50, winners: 3, hours: 24, plan: 'm1', gift: gifts[0]?.key, title: '' };

  const { body, close, signal } = sheet({
    title: 'Новый розыгрыш',
    full: true,
    body: html`
      <div class="prize-preview" aria-live="off"></div>
      <h2 class="section">Что разыгрываем</h2>
      <div class="prize-kinds" role="radiogroup" aria-label="Что разыгрываем">${KINDS.map(
        ([kind, emoji, label]) =>
          html`<button role="radio" aria-checked="${kind === chosen.kind}" data-value="${kind}">${animEmoji(emoji, 34)}${label}</button>`,
      )}</div>
      <div class="prize-options"></div>
      <div class="prize-step">Победителей<div>
        <button class="icon-btn fill" data-act="fewer" aria-label="Меньше">−</button><b aria-live="polite"></b>
        <button class="icon-btn fill" data-act="more" aria-label="Больше">${icon('plus')}</button></div></div>
      <h2 class="section">Длительность</h2>
      <div class="prize-chips hours" role="radiogroup" aria-label="Длительность">${HOURS.map(([hours, label]) => chip(hours, label, hours === chosen.hours))}</div>
      ${field('title', 'Название (необязательно)', { max: LENGTHS.giveaway })}
      <p class="note">Стоимость призов списывается сразу. Участвовать могут участники и подписчики. Победители выбираются случайно, призы вручаются автоматически.</p>`,
    foot: html`<button class="btn primary wide"></button>`,
  });
  // The foot lies beside the body and not inside it, hence the way through the parent.
  const start = $('.sheet-foot > .btn', body.parentElement!)!;

  // If the chosen plan is no longer sold, the first one takes its place.
  const plan = () => plans.find((one) => one.key === chosen.plan) ?? plans[0];
  // Unlike a plan, a gift that is no longer offered is not replaced by another: the result is
  // undefined until the user chooses again.
  const gift = () => gifts.find((one) => one.key === chosen.gift);
  // The offer behind one prize, with its price and, where the record has one, its mark. Money has
  // no record, so its price is the sum itself.
  const thing = (): { price: number; mark?: string } | undefined =>
    chosen.kind === 'premium' ? plan() : chosen.kind === 'gift' ? gift() : { price: chosen.prize };
  const price = () => thing()?.price ?? 0;

  // Must follow every change of `chosen` or of the lists, or the preview and the total would lag
  // behind.
  const paint = () => {
    const { kind, prize, winners, hours, title } = chosen;
    const prize_info = kind === 'premium' ? { months: plan()?.months } : kind === 'gift' ? gift() : undefined;
    // The preview uses the same card as the real giveaway. Its end is counted from now, so 72
    // hours show as 3 days and 24 as 24 hours.
    const shown = { kind, prize, winners, title, prize_info, ends_at: Date.now() + hours * 3_600_000, count: 0 };
    fill($('.prize-preview', body)!, giveawayHtml(shown));
    $('.prize-step b', body)!.textContent = String(winners);
    // The price is for one winner: 50 rubles for 3 winners make 150 on the button.
    start.textContent = `Запустить · ${coins(price() * winners)}`;
  };

  // Functions rather than finished markup, so that each drawing takes the current lists and
  // choices.
  const OPTIONS: Record<Kind, () => Html> = {
    coins: () => html`<h2 class="section">Приз каждому победителю</h2>
      <div class="prize-chips" role="radiogroup" aria-label="Приз каждому победителю">${PRIZES.map((prize) => chip(prize, `${prize} ₽`, prize === chosen.prize))}</div>
      ${field('prize', 'Своя сумма, ₽', { value: chosen.prize || '', inputmode: 'decimal' })}`,
    premium: () => html`<h2 class="section">Срок Premium</h2>
      <div class="prize-plans" role="radiogroup" aria-label="Срок Premium">${plans.map(
        ({ key, months, price }) =>
          html`<button role="radio" aria-checked="${key === plan()?.key}" data-value="${key}"><b>${months}</b>${pluralForm(months, 'месяц', 'месяца', 'месяцев')}<small>${coins(price)}</small></button>`,
      )}</div>`,
    gift: () => html`<h2 class="section">Подарок</h2>
      <div class="prize-plans gifts" role="radiogroup" aria-label="Подарок">${gifts.map(
        (gift) =>
          html`<button role="radio" aria-checked="${gift.key === chosen.gift}" aria-label="${gift.name}, ${coins(gift.price)}" data-value="${gift.key}" style="${giftColours(gift)}">${giftArt(gift, 40)}${fmt(gift.price)}</button>`,
      )}</div>`,
  };
  const drawOptions = () => {
    const area = $('.prize-options', body)!;
    // The old controls go away with their listeners, so the group and the field are connected anew
    // below.
    fill(area, OPTIONS[chosen.kind]());
    // Only the options for money have a field; for the other kinds this is empty.
    const own = $<HTMLInputElement>('input', area);
    const group = choices($('[role="radiogroup"]', area)!, (value) => {
      // A pressed chip also writes its sum into the field, so the two don't contradict each other.
      if (chosen.kind === 'coins') own!.value = String((chosen.prize = Number(value)));
      else if (chosen.kind === 'premium') chosen.plan = value;
      else chosen.gift = value;
      paint();
    });
    own?.addEventListener('input', () => {
      // What can't be read as a sum counts as 0, and the start button then refuses it.
      chosen.prize = rublesOf(own.value) || 0;
      // The chips follow the typed sum: 100 belongs to the chip of 100 ₽, while 70 belongs to
      // none.
      group.choose(String(chosen.prize));
      paint();
    });
  };

  /** Prices may have changed since the sheet opened. */
  const renew = async () => {
    // Each list falls back to its old content by itself, so one failed request does not hold up
    // the other.
    [plans, gifts] = await Promise.all([getPlans().catch(() => plans), getCatalog().then(offered, () => gifts)]);
    // The sheet may have been closed while the requests ran.
    if (signal.aborted) return;
    // Sums of money don't depend on the lists, and redrawing would take away the field while
    // somebody is typing in it.
    if (chosen.kind !== 'coins') drawOptions();
    paint();
  };

  choices($('.prize-kinds', body)!, (kind) => {
    chosen.kind = kind as Kind;
    // The options belong to one kind, so they are rebuilt here, while the other controls only need
    // `paint`.
    drawOptions();
    paint();
  });
  choices($('.hours', body)!, (hours) => {
    chosen.hours = Number(hours);
    paint();
  });
  const step = (by: number) => () => {
    haptic(6);
    // Keeps the number between 1 and the common limit: pressing "fewer" at 1 leaves it at 1.
    chosen.winners = Math.min(MOST_OF.winners, Math.max(1, chosen.winners + by));
    paint();
  };
  onActs(body, { fewer: step(-1), more: step(1) }, { signal });
  $<HTMLInputElement>('[name="title"]', body)!.addEventListener('input', ({ target }) => {
    // A title of nothing but spaces becomes empty, and the title for the kind is used instead.
    chosen.title = (target as HTMLInputElement).value.trim();
    paint();
  });
  start.addEventListener('click', () => {
    // Copied at the press, so later changes in the sheet don't reach an order that is under way.
    const { kind, prize, winners, hours, title } = chosen;
    // Catches an unreadable sum, which is 0, as well as one such as 0.5.
    if (kind === 'coins' && prize < 1) return void toast('Приз: минимум 1 ₽');
    void busy(start, async () => {
      const named = title || KINDS.find(([one]) => one === kind)![3];
      const item = kind === 'premium' ? plan()?.key : (chosen.gift ?? null);
      // `prize` is the sum for one winner, not the total. If a topic of this chat is open, its id
      // goes along.
      const asked = { kind, prize, item, winners, hours, title: named, topic_id: openTopics.get(id) };
      // The first record is the one that the total on the button was made from. `renew` lets the
      // sheet take up changed prices while it stays open.
      await buy(`/api/chats/${id}/giveaways`, thing() ?? {}, asked, renew);
      close();
      toast('Розыгрыш запущен 🎉');
    });
  });
  // The sheet was built with an empty preview, empty options and a button without text; these two
  // calls fill them for the first time.
  drawOptions();
  paint();
  onGiftNews(renew, signal);
}

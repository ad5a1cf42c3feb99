/*
 * Shows the voting page of a chat or bot: its level, the user's votes, what each level unlocks
 * and, for those who run it, the choice of looks. The status is loaded by `draw` and is replaced
 * only there; the actions send their request and then call for a new drawing instead of changing
 * figures themselves. `changed` does this after votes are given, taken or bought, and also informs
 * whoever opened the page. Requests and listeners are tied to the page's signal, so they end with
 * it.
 */
import { pluralForm } from '#common/format';
import { fmt } from '#common/money';
import { FRAMES } from '#common/people/frames';
import type { BoostPerk, BoostStatus, BoostTarget, Target } from '#common/records/boosts';
import { offerPremium } from '#components/offerpremium';
import { payHero, paySection } from '#components/paylook';
import { api, isRefused, isUnanswered } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { resender } from '#core/net/resend';
import { isMe, state } from '#core/state';
import { busy, onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { confirmDlg } from '#kit/dialog';
import { animEmoji } from '#kit/emoji';
import { $, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { row } from '#kit/rows';
import { fault } from '#kit/states';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { levelBar } from './bar';
import { buyVotes, newsOf } from './buy';
import { type Look, neededFor, pickLook } from './look';
import { openMyBoosts } from './mine';
import { boostStatus } from './records';

/**
 * Keys that aren't listed here are drawn with a general sparkle, so new perks need no entry.
 */
const PERK_IC: Record<string, string> = { badge: '🏅', reactions: '😍', money: '💰', frame: '🖼️', wallpaper: '🌄' };

const WHY: Record<Target, string> = {
  chat: 'Голоса участников повышают уровень сообщества и открывают новые возможности для всех.',
  bot: 'Голоса пользователей повышают уровень бота и открывают для него новые возможности.',
};

/** Whether the user may choose the look of the chat or bot. */
export function mayDress(type: Target, { role, my_rights: rights, my_bot, bot_owner }: BoostTarget): boolean {
  // Either the flag or the owner's id is enough, since a bot's record may carry just one of them.
  if (type === 'bot') return !!my_bot || isMe({ id: bot_owner });
  // An admin without a rights record may do it, whereas one with a record needs `change_info` in
  // it: an empty record means no.
  return role === 'owner' || (role === 'admin' && (!rights || !!rights.change_info));
}

/** The votes so far, and the buttons for the user's own. */
function votesBox(status: BoostStatus): Html {
  // `my_votes` includes the bought ones. The button for taking a vote back therefore needs
  // `my_votes` above `my_paid`; with 2 and 2 there is nothing to take back.
  const { votes, my_votes, my_paid = 0, slots, used, buy, premium } = status;
  const term = buy?.days ? ` · действуют ${buy.days} дн.` : ' · навсегда';
  const price = buy && `${fmt(buy.price)} ₽ за голос${term}${my_paid ? ` · куплено вами: ${my_paid}` : ''}`;
  // Slots are shared among all chats and bots, so a vote given elsewhere reduces this number as
  // well.
  const free = slots - used;
  /** When all free votes are used, buying is the only way to more, and its button stands out. */
  const sells = !!buy && free <= 0;
  return html`
    <div class="card" data-id="votes">
      ${levelBar(status)}
      <div class="pay-figures">
        <span><b>${votes}</b>${pluralForm(votes, 'голос', 'голоса', 'голосов')}</span>
        <span><b>${my_votes}</b>ваших</span><span><b>${free}</b>свободно из ${slots}</span>
      </div>
      <button type="button" class="btn${!sells && ' primary'} wide" data-act="give">${icon('bolt', 20)}Отдать голос</button>
      ${my_votes > my_paid && html`<button type="button" class="btn wide" data-act="take">Забрать голос</button>`}
      ${sells && html`<button type="button" class="btn primary wide" data-act="buy">${icon('coins', 20)}Купить голоса</button>`}
    </div>
    ${
      buy &&
      (sells
        ? html`<p class="note level-buy" data-id="price">${price}</p>`
        : html`<div class="list level-buy" data-id="buy">${row('buy', 'Купить голоса', { icon: 'coins', tint: 'orange', sub: price })}</div>`)
    }
    ${!premium && html`<p class="note" data-id="premium">${icon('star', 16)} С Premium у вас будет 3 голоса — можно отдать все за одно сообщество</p>`}`;
}

/**
 * A perk is open from its own level on: one that needs level 4 is locked at 3 and ticked at 4.
 */
const perkRow = ({ key, title, text, level: needed }: BoostPerk, level: number): Html => html`
  <div class="item${level < needed && ' level-later'}">${animEmoji(PERK_IC[key] ?? '✨', 30)}<span class="grow">${title}<small>${text}</small></span>${
    level >= needed ? icon('check') : html`<span class="level-need" title="С ${needed} уровня">${icon('lock', 16)}${needed}</span>`
  }</div>`;

/**
 * A look that is already set shows its state even below the required level; the requirement is
 * named only where nothing is set and the level is too low.
 */
function lookRows(type: Target, set: BoostTarget, level: number): Html {
  const { wallpaper, frame } = set;
  // The staff have no level requirements.
  const line = (look: Look, now: string): string =>
    set[look] || level >= neededFor(look, type) ? now : `С ${neededFor(look, type)} уровня`;
  // A frame that is missing from the known ones is still reported as set, only without its name.
  const ring = frame ? (FRAMES.find(([key]) => key === frame)?.[1] ?? 'Установлена') : 'Не выбрана';
  return html`
    ${paySection('Оформление за уровень')}
    <div class="list">
      ${type === 'chat' && row('look', 'Фон для всех', { id: 'wallpaper', icon: 'wallpaper', tint: 'blue', sub: line('wallpaper', wallpaper ? 'Установлен' : 'Не выбран') })}
      ${row('look', 'Рамка аватарки', { id: 'frame', icon: 'sparkles', tint: 'violet', sub: line('frame', ring) })}
    </div>`;
}

export function openBoosts(type: Target, id: number, target: BoostTarget = {}, onChange?: () => void): void {
  const { el, signal } = page({ cls: 'votes', transparentHead: true, body: html`<div class="page-body"><span class="spin"></span></div>` });
  el.ariaLabel = 'Голоса';
  const body = $('.page-body', el)!;
  const path = `/api/boosts/${type}/${id}`;
  // Decided once from the record passed in, so a change of rights shows only when the page is
  // opened again.
  const dresses = mayDress(type, target);
  // Several events can start overlapping requests; this tells each of them whether a later one has
  // begun.
  const begin = latest();
  const resend = resender();
  // Undefined until the first successful answer, which also means that the page still shows the
  // spinner or an error.
  let status: BoostStatus | undefined;
  /** A chat's record may have changed since the page opened. Bots have no such record here, only the changes made on this page. */
  const now = (): BoostTarget => ({ ...target, ...(type === 'chat' && state.chats.get(id)) });

  const content = (status: BoostStatus): Html => {
    const face = now();
    // `levels` lists the votes each level takes, beginning with level 1. With 1, 5, 15, 30 and
    // level 3, the first three steps are marked as reached.
    const { level, perks, levels } = status;
    const mark = html`<span class="level-face">${avatar(face, 84)}<i>${icon('bolt', 20)}</i></span>`;
    return html`
      ${payHero(mark, face.title || face.name || '', WHY[type], 'low')}
      ${votesBox(status)}
      ${paySection('Уровни и возможности')}
      <div class="list">${perks.map((perk) => perkRow(perk, level))}</div>
      <div class="level-steps">${levels.map((votes, at) => html`<span class="${level > at && 'on'}"><b>${at + 1}</b>${votes}</span>`)}</div>
      ${dresses && lookRows(type, face, level)}`;
  };

  const draw = async () => {
    const current = begin();
    try {
      const answer = await api.get(path, { as: boostStatus, signal });
      // An older answer arriving late would otherwise overwrite newer figures.
      if (!current()) return;
      // Clears the spinner or error before the first content; later answers update what is already
      // on the page.
      if (!status) fill(body, html``);
      status = answer;
      redraw(body, content(status));
    } catch (error) {
      // An error takes the page only if nothing has been loaded yet. Afterwards the old figures
      // stay, and a closed page or an outdated request shows nothing.
      if (current() && !status && !signal.aborted) fill(body, fault(error));
    }
  };
  // The opener is told at once, without waiting for this page's own request.
  const changed = () => {
    onChange?.();
    void draw();
  };

  /**
   * Adds or removes a vote. The key includes the known number: if that shows that a lost request has counted, the next
   * tap is a new vote.
   */
  const vote = (method: 'POST' | 'DELETE') =>
    resend([method, status?.my_votes], (key) => api<{ level: number }>(method, path, { key }, { once: true }));
  // Gives one vote and sorts the failures: no answer, a refusal that Premium would lift, and the
  // rest. The order matters, because only an answered request tells anything about the user's
  // votes.
  const give = async (): Promise<void> => {
    try {
      const { level } = await vote('POST');
      haptic(30);
      // Has to come before the redraw, while `status` still holds the old level to compare with.
      toast(newsOf(status?.level ?? 0, level, 'Голос отдан ⚡'));
      changed();
    } catch (error) {
      // A lost connection says nothing about the number of votes.
      if (isUnanswered(error)) return showError(error);
      // Someone who already has Premium isn't offered it again and gets the dialog below instead.
      if (isRefused(error, 'more_votes_with_premium') && !status?.premium)
        return offerPremium(
          'Голос уже отдан',
          'С Premium у вас будет 3 голоса. Или заберите голос в другом месте в разделе «Мои голоса».',
          'Premium',
        );
      // The service's own message explains the refusal; confirming leads to the list where votes
      // can be taken back.
      if (await confirmDlg('Голоса закончились', (error as Error).message, 'Мои голоса')) openMyBoosts();
    }
  };
  /** Errors are ignored: the page stays as it is. */
  const take = async (): Promise<void> => {
    // Turns the outcome into a yes or no, so that a failure ends quietly instead of reaching the
    // caller.
    const taken = await vote('DELETE').then(
      () => true,
      () => false,
    );
    if (!taken) return;
    haptic(10);
    changed();
  };

  onActs(
    body,
    {
      again: () => draw(),
      give: (button) => void busy(button, give),
      take: (button) => void busy(button, take),
      // Does nothing before the status is loaded, as the sheet needs its price and missing votes.
      // The title is read on tapping, so a renamed chat appears under its new name.
      buy: (button) =>
        void busy(button, async () => status && buyVotes({ type, id, title: now().title || now().name || '' }, status, changed)),
      look: ({ dataset }) => {
        const look = dataset.id as Look;
        if (!status) return;
        pickLook({ type, id, look, face: now(), level: status.level }, (value) => {
          // Keeps the choice for the next drawing. A bot has no record in the store that would
          // supply it, while for a chat the stored record takes precedence.
          target = { ...target, [look]: value };
          void draw();
        });
      },
    },
    { signal },
  );
  // A subscription comes with additional votes.
  for (const news of ['ws:premium', 'resync'] as const) bus.on(news, () => void draw(), { signal });
  void draw();
}

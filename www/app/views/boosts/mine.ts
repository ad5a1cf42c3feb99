/*
 * Shows a page with all the votes the user has given, and lets them open each chat or bot or take
 * a free vote back. The loaded answer is kept in `mine`, and the buttons carry positions in its
 * list, so answer and page are replaced together. Everything that may change the votes leads to a
 * new request: taking one back, a change on an opened voting page, a new connection or a change of
 * Premium.
 */
import { dayMonth } from '#common/format';
import type { MyBoost, MyBoosts } from '#common/records/boosts';
import { levelBadge } from '#components/level';
import { payHero } from '#components/paylook';
import { api } from '#core/api';
import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { resender } from '#core/net/resend';
import { flag, list, number, record, text, time } from '#core/records';
import { state } from '#core/state';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { animEmoji } from '#kit/emoji';
import { $, fill, type Html, html } from '#kit/html';
import { page } from '#kit/pages';
import { namedFor } from '#kit/rows';
import { openBoosts } from '#screens';
import './boosts.css';

/**
 * The last argument supplies an empty title and one vote for entries that lack them.
 */
const vote = record<MyBoost>({ id: number, title: text, votes: number, bought: flag, until: time }, ['id', 'type'], {
  title: '',
  votes: 1,
});
const answer = record<MyBoosts>({ list: list(vote), slots: number }, ['list'], { slots: 1 });

const EMPTY = html`<p class="note level-none">Вы ещё ни за кого не голосовали. Откройте канал, группу или бота и нажмите «Голосовать».</p>`;

/**
 * `at` is the position in the full list and ends up in the buttons. Bought votes get no button to
 * take them back.
 */
const voteRow = (one: MyBoost, at: number): Html => html`
  <div class="item level-given">
    <button type="button" class="item-main" data-act="open" data-id="${at}">
      ${avatar(one, 42)}
      <span class="grow"><span class="line"><span class="name">${one.title}</span>${levelBadge(one.level)}</span><small>${
        one.type === 'bot' ? 'Бот' : 'Сообщество'
      } · ${one.bought ? 'куплено' : 'ваших'} голосов: ${one.votes}${one.until && ` · до ${dayMonth(one.until)}`}</small></span>
    </button>
    ${!one.bought && html`<button type="button" class="btn small" data-act="take" data-id="${at}" ${namedFor(one.title)('Забрать')}>Забрать</button>`}
  </div>`;

/** Votes for a hidden channel aren't listed: they would reveal it. */
const isShown = ({ type, id }: MyBoost): boolean => type === 'bot' || !state.chats.get(id)?.hidden;

function content({ list, slots }: MyBoosts): Html {
  // Bought votes don't occupy slots: entries of 2 own, 5 bought and 1 own votes give 3. Hidden
  // channels are counted too, so the figure can exceed the rows shown.
  const used = list.reduce((sum, { votes, bought }) => sum + (bought ? 0 : votes), 0);
  const text = slots > 1 ? 'С Premium у вас 3 голоса. Отдавайте их любимым каналам, группам и ботам.' : 'У вас 1 голос. С Premium — 3.';
  // Hidden entries are skipped while mapping rather than filtered out before, because filtering
  // would shift the positions that the buttons refer to.
  return html`${payHero(animEmoji('⚡', 64), `${used} из ${slots}`, text, 'low')}${list.length ? html`<div class="list">${list.map((one, at) => isShown(one) && voteRow(one, at))}</div>` : EMPTY}`;
}

/** Lists the user's votes, with buttons to take them back. */
export function openMyBoosts(): void {
  const { el, signal } = page({ title: 'Мои голоса', body: html`<div class="page-body"><span class="spin"></span></div>` });
  const body = $('.page-body', el)!;
  const resend = resender();
  let mine: MyBoosts | undefined;
  // On failure this throws before touching `mine` or the page, so the previous list stays usable.
  const draw = async () => {
    mine = await api.get('/api/boosts/mine', { as: answer, signal });
    fill(body, content(mine));
  };
  /** After a failure, the next connection tries again. */
  const tryToDraw = () => void draw().catch(ignore);

  // The buttons exist only after the first answer has been stored, hence `mine` is set by then.
  const pointed = ({ dataset }: HTMLElement): MyBoost => mine!.list[Number(dataset.id)];
  onActs(
    body,
    {
      open(button) {
        const one = pointed(button);
        // Prefers the chat's record from the store and falls back to the entry itself, as for bots
        // or chats that aren't loaded.
        void openBoosts(one.type, one.id, (one.type === 'chat' && state.chats.get(one.id)) || one, tryToDraw);
      },
      take(button) {
        // Read before the request starts, since a redraw in the meantime could put another entry
        // at this position.
        const { type, id, votes } = pointed(button);
        // The number of votes is part of what identifies the request, so taking a second vote from
        // the same place counts as a new action, while repeating a lost request doesn't.
        void busy(button, () =>
          resend([type, id, votes], (key) => api.del(`/api/boosts/${type}/${id}`, { key }, { once: true }))
            .then(draw)
            .catch(ignore),
        );
      },
    },
    { signal },
  );
  bus.on('ws:open', tryToDraw, { signal });
  // Premium changes the number of slots, which the heading shows.
  bus.on('ws:premium', tryToDraw, { signal });
  tryToDraw();
}

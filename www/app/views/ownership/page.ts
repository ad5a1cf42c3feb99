/*
 * Shows a chat's ownership page, where the owner can offer the chat for sale, withdraw an open
 * offer or give the chat away. The server's answer is checked against `answer`, kept in `state`
 * and drawn by content(), and the actions then work on that last drawn state. Starting or
 * cancelling a sale reloads the answer instead of patching it locally. Losing ownership, by a gift
 * made here or by an event from the chat, ends in gone(), which closes the page and informs the
 * caller.
 */
import { kindName } from '#common/chats/kindname';
import { dayMonth, hm } from '#common/format';
import { coins } from '#common/money';
import type { OwnershipState } from '#common/records/ownership';
import type { Chat } from '#common/types';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { checkUser, number, record, time } from '#core/records';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { row } from '#kit/rows';
import { toast } from '#kit/toast';
import { giveAway } from './give';
import { sell } from './sell';
import './ownership.css';

const pending = record<NonNullable<OwnershipState['pending']>>({ id: number, buyer: checkUser, price: number, expires_at: time }, [
  'id',
  'buyer',
  'price',
  'expires_at',
]);
/**
 * `pending` falls back to null, which stands for "no open offer" and is what content() tests
 * before it draws the offer block.
 */
const answer = record<OwnershipState>({ fee: number, pending }, ['fee'], { pending: null });

const offer = ({ buyer, price, expires_at }: NonNullable<OwnershipState['pending']>): Html => html`
  <section class="own-offer">
    <h3 aria-level="2">${icon('clock', 20)}Ожидает покупателя</h3>
    <div class="own-buyer">
      ${avatar(buyer, 40)}
      <span class="grow"><b>${buyer.name}</b><small>за ${coins(price)} · до ${dayMonth(expires_at)}, ${hm(expires_at)}</small></span>
    </div>
    <button type="button" class="btn wide" data-act="cancel">Отменить продажу</button>
  </section>`;

/**
 * `what` is the chat's kind in the grammatical case that both sentences need, so any new text
 * using it must fit the same case.
 */
function content(chat: Chat, { fee, pending }: OwnershipState): Html {
  const what = kindName(chat).whom;
  return html`
    <div class="own-top">
      <span aria-hidden="true">👑</span>
      <h2>Права владельца</h2>
      <p>Передайте ${what} другому человеку бесплатно или продайте за рубли.</p>
    </div>
    ${pending && offer(pending)}
    <div class="list">
      ${row('sell', 'Продать', {
        icon: 'cash',
        tint: 'green',
        sub: `Назначьте цену и выберите покупателя. Он получит предложение в личных сообщениях. После продажи вы и администраторы станете участниками. Комиссия Vantiro — ${fee}%`,
      })}
      ${row('give', 'Передать бесплатно', { icon: 'send', tint: 'blue', sub: 'Сразу сделать владельцем одного из участников. Вы останетесь администратором' })}
    </div>
    <p class="note">Новый владелец сможет удалить ${what}, менять администраторов и продать его дальше. Отменить передачу нельзя.</p>`;
}

/** `onDone` runs when the chat has a new owner. */
export function openOwnership(chat: Chat, onDone?: () => void): void {
  const { id } = chat;
  const body = h(html`<div class="page-body"></div>`);
  const { signal, close } = page({ title: 'Владелец', body, chat: id });
  // Unset until the first draw. The handlers for selling and cancelling may read it without a
  // check because their buttons are drawn from the same answer.
  let state: OwnershipState;
  const part = remote<OwnershipState>(body, {
    load: () => api.get(`/api/chats/${id}/ownership`, { as: answer, signal }),
    draw(answer) {
      state = answer;
      redraw(body, content(chat, answer));
    },
    signal,
  });
  // Both a finished gift and the chat's role event can lead here for one and the same change. The
  // first call closes the page, and a later one stops at the aborted signal, so `onDone` is not
  // run again. A role event that carries no role, or the role "owner", does not get this far.
  const gone = () => {
    if (signal.aborted) return;
    close();
    onDone?.();
  };
  bus.on('resync', () => void part.reload(), { signal });
  // The buyer may accept the offer while the page is open.
  bus.on(`chat:${id}`, ({ role }) => role && role !== 'owner' && gone(), { signal });
  // The fee goes to sell() as it was last drawn, and the callback reloads this page so that the
  // new offer appears in it.
  onActs(body, {
    sell: () => sell(chat, state.fee, () => void part.reload()),
    give: () => giveAway(chat).then((given) => given && gone()),
    cancel: (button) =>
      void busy(button, async () => {
        // The toast and the reload wait for the server's answer: if the request fails, neither
        // runs and the offer stays on screen. The reload is awaited too, so the button counts as
        // busy until the new state has arrived.
        await api.post(`/api/chat-sales/${state.pending?.id}/cancel`);
        toast('Продажа отменена');
        await part.reload();
      }),
  });
}

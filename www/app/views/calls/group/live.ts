/*
 * Provides the chat panel of a call and connects it, with the flying emojis and the tips, to the
 * call's events. `liveParts` gives the markup and `startLive` does the wiring; both meet through
 * class names below the same element. Incoming frames end in `add`, `fly` or `showTip`, which
 * change the page directly. Outgoing messages and reactions go through the socket and aren't drawn
 * when sent, so they show up here only when a frame brings them. A tip first needs a receiver and
 * a sum, and is then paid over the API.
 */
import { LENGTHS } from '#common/limits';
import { coins, rublesOf } from '#common/money';
import type { ServerFrames, User } from '#common/types';
import { pay } from '#components/pay';
import { ApiError } from '#core/api';
import { socket } from '#core/net/socket';
import { avatar } from '#kit/avatar';
import { modal } from '#kit/dialog';
import { animEmoji } from '#kit/emoji';
import { $, $$, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import type { GroupCall } from './call';

const MOST_LINES = 30;
const HEARTS = ['❤️', '🔥', '👏', '😂', '😮', '🎉'];
/** How long an emoji rises, in ms. */
const FLIES = 2600;
/** More at once would only cover each other. */
const MOST_HEARTS = 40;
const SUMS = [10, 50, 100, 500];

/** The chat beside a stream or in a voice room. */
export function liveParts({ mode, rights }: GroupCall): Html {
  const hint = mode === 'stream' ? 'Написать в эфир…' : 'Сообщение…';
  // Only an explicit `false` takes the form away. If `can_write` is missing, the user may write.
  return html`
    <aside class="live-side">
      <h2>Чат</h2>
      <div class="live-chat" role="log" aria-label="Чат" data-keep="chat"></div>
      <p class="live-none">Здесь пока никто не писал</p>
      ${
        rights.can_write !== false
          ? html`
            <form class="live-say" data-keep="${hint}">
              <label class="search"><input maxlength="${LENGTHS.live}" placeholder="${hint}" aria-label="${hint}" autocomplete="off" enterkeyhint="send"></label>
              <button class="icon-btn" aria-label="Отправить">${icon('send')}</button>
            </form>`
          : html`<p class="composer-note">Вам здесь пока нельзя писать</p>`
      }
    </aside>`;
}

/**
 * Lets one emoji rise over the call. It is dropped without a trace if the layer is full, so a
 * burst of reactions can't fill the page with nodes. The start is shifted by 0 to 40px and the
 * drift lies between -30 and 30px, so that emojis sent together spread out.
 */
function fly(el: HTMLElement, emoji: string): void {
  const layer = $('.live-hearts', el)!;
  if (layer.childElementCount >= MOST_HEARTS) return;
  const heart = h(animEmoji(emoji, 40));
  heart.style.setProperty('--x', `${Math.random() * 40}px`);
  heart.style.setProperty('--drift', `${Math.random() * 60 - 30}px`);
  layer.append(heart);
  setTimeout(() => heart.remove(), FLIES);
}

/**
 * Appends a line to the chat and scrolls down to it. The result is false if the page has no chat
 * panel, so that the caller can show the news in another way.
 */
function add(el: HTMLElement, line: Html): boolean {
  const chat = $('.live-chat', el);
  if (!chat) return false;
  chat.append(h(line));
  // With 31 lines, `slice(0, -30)` yields just the oldest one; with 30 or fewer it yields nothing.
  for (const old of $$('p', chat).slice(0, -MOST_LINES)) old.remove();
  chat.scrollTop = chat.scrollHeight;
  return true;
}

function showTip(el: HTMLElement, { from, to, amount }: ServerFrames['live:tip']): void {
  const sum = coins(amount);
  const shown = add(el, html`<p class="gave"><span>💸 <b>${from.name}</b> → <b>${to.name}</b>: ${sum}</span></p>`);
  if (!shown) toast(`💸 ${from.name} → ${to.name}: ${sum}`, 4000);
  // Six emojis start 120 ms apart, the last one after 600 ms.
  for (let i = 0; i < 6; i++) setTimeout(() => fly(el, '💸'), i * 120);
}

/** Who gets the tip: the host of a stream, otherwise the participant that the user picks. */
async function receiver({ mode, hostId, peers }: GroupCall): Promise<User | null | undefined> {
  // Undefined if the host isn't among the peers; `tip` then ends without a message.
  if (mode === 'stream') return peers.get(hostId as number)?.user;
  // Leaves out participants without an id or with only the placeholder name, since the list has to
  // show whom the money goes to.
  const known = [...peers.values()].filter(({ user }) => user.id && user.name !== '…');
  if (known.length)
    return actionSheet(
      known.map(({ user }) => ({ label: user.name, icon: 'user', value: user })),
      'Кому отправить чаевые?',
    );
  toast('В звонке пока никого нет');
  return null;
}

/**
 * Asks for a receiver and a sum, then pays. The dialog's promise is kept in `given` and awaited
 * only at the end, because the field and the buttons must be wired while the dialog is open.
 */
async function tip(call: GroupCall): Promise<void> {
  const to = await receiver(call);
  if (!to) return;
  const given = modal<number>({
    title: `Чаевые: ${to.name}`,
    html: html`
      <div class="live-sums">${SUMS.map((sum) => html`<button type="button" class="btn" value="${sum}">${sum}</button>`)}</div>
      <label class="field"><input inputmode="decimal" autocomplete="off" placeholder=" " value="50"><span class="field-name">Сумма, ₽</span></label>`,
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Отправить',
        cls: 'primary',
        // 0 isn't a valid tip.
        collect(dialog) {
          // Text that is no number gives NaN, which isn't 0 and so passes on to `send`. There it
          // becomes an error message instead of a payment.
          const sum = rublesOf($<HTMLInputElement>('input', dialog)!.value);
          return sum === 0 ? null : sum;
        },
        async send(amount) {
          if (Number.isNaN(amount)) throw new ApiError('Введите сумму числом');
          await pay('/api/live/tip', { chat_id: call.chatId, to_user_id: to.id, amount });
        },
      },
    ],
  });
  // The dialog opened last is the one from above, even if others are open below it.
  const [dialog] = $$('.modal').slice(-1);
  const field = $<HTMLInputElement>('input', dialog)!;
  const sums = $$<HTMLButtonElement>('.live-sums > .btn', dialog);
  // Highlights the button whose sum is in the field. Comparing numbers rather than text lets
  // another spelling of the same sum match too.
  const mark = () => {
    for (const button of sums) button.classList.toggle('active', Number(button.value) === rublesOf(field.value));
  };
  mark();
  field.addEventListener('input', mark);
  for (const button of sums)
    button.addEventListener('click', () => {
      // Setting the value from code fires no `input` event, so `mark` has to be called by hand.
      field.value = button.value;
      mark();
    });
  if (await given) haptic(30);
}

/** Chat, reactions and tips of a call. */
export function startLive(call: GroupCall, el: HTMLElement): void {
  const { chatId, actions } = call;
  call.hear('live:chat', ({ user, text }) => void add(el, html`<p>${avatar(user, 24)}<span><b>${user.name}</b> ${text}</span></p>`));
  call.hear('live:react', ({ emoji }) => fly(el, emoji));
  call.hear('live:tip', (gift) => showTip(el, gift));
  actions.react = () => socket.send('live:react', { chat_id: chatId, emoji: HEARTS[Math.floor(Math.random() * HEARTS.length)] });
  actions.tip = () => tip(call);
  // `submit` bubbles, so listening on the container also covers a form that is put there later.
  // Without `preventDefault` the browser would load a new page and the call would be gone.
  el.addEventListener('submit', (event) => {
    event.preventDefault();
    const field = $<HTMLInputElement>('.live-say input', el)!;
    const text = field.value.trim();
    if (!text) return;
    // The socket would drop the message, so it stays in the field.
    if (!socket.connected) return void toast('Нет соединения с сервером');
    socket.send('live:chat', { chat_id: chatId, text });
    field.value = '';
  });
}

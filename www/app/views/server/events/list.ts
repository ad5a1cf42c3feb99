/*
 * Shows a server's events as cards and handles replies, joining the channel, editing and
 * cancelling. The last answer of the server is kept in one variable, from which the page is drawn
 * and to which taps are matched. A new answer arrives on opening, after actions, and on bus
 * events; in between, a timer redraws the same data every minute. The user's reply is shown at
 * once, before the server has confirmed it.
 */
import { plural } from '#common/format';
import type { ServerEvent, ServerEvents } from '#common/records/server';
import { mediaUrl } from '#core/address';
import { api } from '#core/api';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { inTurn, wish, wished } from '#core/wishes';
import { onActs, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { $, each, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { actionSheet } from '#kit/sheet';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openChannel } from '../channels/enter';
import { isVoice } from '../channels/grouping';
import type { ServerView } from '../page/view';
import { serverEvents } from '../records';
import { inLeft, when } from './times';
import './list.css';

/**
 * In milliseconds, as are the timestamps it is compared with.
 */
const MINUTE = 60_000;

/** The queue for the user's reply to an event: of several quick taps, the last one counts. */
const answerTo = ({ id }: ServerEvent): string => `event ${id}`;

function card(event: ServerEvent, mayManage: boolean): Html {
  const { id, title, description, starts_at, live, cover, channel, place, mine } = event;
  // A reply that is still on its way takes precedence over the one in the server's record.
  const going = wished(answerTo(event), event.going);
  // Replaces the user's recorded reply in the count with the shown one. With 5 interested and a
  // new "going", that is 5 + 1 - 0 = 6; once the record itself says 6 and going, 6 + 1 - 1 is
  // still 6.
  const count = event.interested + Number(going) - Number(event.going);
  return html`
    <article class="srv-event ${live && 'live'}" data-id="${id}">
      ${cover && html`<img src="${mediaUrl(cover)}" alt="">`}
      <div>
        <time>${live ? '● ИДЁТ СЕЙЧАС' : html`${icon('calendar', 16)}${when(starts_at)} · ${inLeft(starts_at)}`}</time>
        <h2>${title}</h2>
        ${description && html`<p>${description}</p>`}
        <div class="facts">
          ${channel && html`<span>${icon(isVoice(channel) ? 'speaker' : 'hash', 16)}<span class="name">${channel.title}</span></span>`}
          ${place && html`<span>${icon('location', 16)}<span>${place}</span></span>`}
          <span>${icon('users', 16)}${plural(count, 'идёт', 'идут', 'идут')}</span>
        </div>
        <div class="acts">
          <button class="btn ${!going && 'primary'}" data-act="answer">${icon(going || live ? 'check' : 'bell', 20)}${going ? (live ? 'Иду' : 'Иду · напомню') : 'Пойду'}</button>
          ${channel && isVoice(channel) && html`<button class="btn" data-act="enter">${icon('headphones', 20)}В канал</button>`}
          ${(mine || mayManage) && html`<button class="icon-btn" data-act="more" title="Ещё" aria-label="Ещё">${icon('more')}</button>`}
        </div>
      </div>
    </article>`;
}

/** The page with the server's present and future events. */
export function openEvents(server: ServerView): void {
  const { id } = server.chat;
  const path = `/api/servers/${id}/events`;
  let known: ServerEvents | undefined;
  const body = h(html`<div class="page-body"></div>`);
  const { el, signal, close } = page({
    title: 'События',
    chat: id,
    actions: html`<button class="icon-btn" data-act="create" title="Создать событие" aria-label="Создать событие" hidden>${icon('plus')}</button>`,
    body,
  });

  const none = (mayCreate: boolean) =>
    emptyState(
      'calendar',
      'Событий пока нет',
      'Турниры, совместные игры, кино-вечера — участники получат напоминание за 15 минут и в момент начала.',
      mayCreate && html`<button class="btn primary" data-act="create">Создать событие</button>`,
    );
  const draw = () => {
    // The timer may call this before the first answer has arrived.
    if (!known) return;
    const { events, can_create: mayCreate } = known;
    // The button starts hidden, because the right to create is known only from the answer.
    $('.page-head [data-act="create"]', el)!.hidden = !mayCreate;
    redraw(body, events.length ? html`${each(events, (event) => card(event, mayCreate))}` : none(mayCreate));
  };
  const { reload } = remote(body, {
    load: () => api.get(path, { as: serverEvents }),
    draw(answer) {
      known = answer;
      draw();
    },
    signal,
  });
  // The message names its chat, so events of other servers don't cause a request here.
  bus.on('ws:server:events', ({ chat_id }) => chat_id === id && void reload(), { signal });
  bus.on('resync', () => void reload(), { signal });
  // Updates "in 5 minutes".
  const tick = () => {
    draw();
    // Each run sets up the next one; the page's signal ends the chain.
    after(MINUTE, tick, signal);
  };
  after(MINUTE, tick, signal);

  // The editor's code is loaded only when it is needed. It gets reload to call after saving.
  const edit = async (event?: ServerEvent) => (await import('./editor')).editEvent(server, event, reload);
  const cancel = async (event: ServerEvent) => {
    if (!(await confirmDlg('Отменить событие?', event.title, 'Отменить', true))) return;
    // `finally`: if the event was already deleted, the request fails, and only a new list removes it here.
    const own = `${path}/${event.id}`;
    // Uses the same queue name as saving in the editor, so a deletion doesn't overtake an edit of
    // this event.
    await inTurn(own, () => api.del(own)).finally(reload);
  };
  const answer = (event: ServerEvent) => {
    // Reverses the reply as shown, not as recorded, so a second quick tap takes back the first
    // even before the server has answered.
    const going = !wished(answerTo(event), event.going);
    haptic(15);
    return wish(answerTo(event), {
      from: event.going,
      to: going,
      async send() {
        await api.post(`${path}/${event.id}/rsvp`, { going });
        const now = known?.events.find((one) => one.id === event.id);
        // Brings the kept record in line until the reload is done. The check matters: if a newer
        // list already contains the reply, adding to the count again would make 7 out of 6. The
        // record is looked up anew, as a reload may have replaced the one that was tapped.
        if (now && now.going !== going) Object.assign(now, { going, interested: now.interested + (going ? 1 : -1) });
        const left = event.starts_at - Date.now();
        // With 20 minutes left, the message promises a reminder 15 minutes before; with 10 or
        // exactly 15 left, one at the start. An event that has already begun gets no message.
        if (going && left > 0) toast(left > 15 * MINUTE ? 'Напомним за 15 минут до начала' : 'Напомним в момент начала');
        void reload();
      },
      show: draw,
    });
  };
  const enter = async ({ channel }: ServerEvent) => {
    // openChannel() needs the server's full channel record, not the event's short one. If the
    // channel is gone from the data, the page only closes.
    const found = server.data?.channels.find((one) => one.id === channel?.id);
    close();
    if (found) await openChannel(server, found);
  };
  const more = async (event: ServerEvent) => {
    const act = await actionSheet<(event: ServerEvent) => Promise<void>>(
      [
        { label: 'Изменить', icon: 'edit', value: edit },
        { label: 'Отменить событие', icon: 'trash', danger: true, value: cancel },
      ],
      event.title,
    );
    // Both choices take the event, so they can be called alike; closing the sheet without a choice
    // does nothing.
    await act?.(event);
  };
  const withEvent = (act: (event: ServerEvent) => Promise<unknown>) => (button: HTMLElement) => {
    const eventId = Number(button.closest<HTMLElement>('.srv-event')?.dataset.id);
    // Looked up at the tap, so the action gets the latest record. A card whose event has since
    // disappeared from the list does nothing.
    const event = known?.events.find((one) => one.id === eventId);
    if (event) act(event).catch(showError);
  };
  // Bound to the whole page rather than its body, because one of the buttons for creating is in
  // the page's head.
  onActs(el, {
    create: () => void edit().catch(showError),
    answer: withEvent(answer),
    enter: withEvent(enter),
    more: withEvent(more),
  });
}

/*
 * Opens a form sheet that creates a server's event or edits an existing one. The times pass
 * through local input text on the way into the form and back on the way out. During an edit, the
 * form also takes over changes that others make to the same event. The cover is kept outside the
 * form and joined to the request on saving. After success the sheet closes first, then the caller
 * and the server view are refreshed.
 */
import { LENGTHS } from '#common/limits';
import type { ServerEvent } from '#common/records/server';
import { followChat } from '#components/followchat';
import { api } from '#core/api';
import { resender } from '#core/net/resend';
import { inTurn } from '#core/wishes';
import { onActs, showError } from '#kit/actions';
import { bindForm, field, selectField } from '#kit/form';
import { $, html } from '#kit/html';
import { icon } from '#kit/icons';
import { toast } from '#kit/toast';
import { takeOver, touched } from '#kit/touched';
import { formSheet } from '#kit/unsaved';
import { isVoice } from '../channels/grouping';
import type { ServerView } from '../page/view';
import { choosePicture } from '../picture';
import { serverEvents } from '../records';
import { fromLocalInput, suggestedStart, toLocalInput } from './times';
import './list.css';

/** The channels to choose from. The event's own channel is included even if it has been deleted. */
function places({ data }: ServerView, event?: ServerEvent): [value: string, label: string][] {
  // The mapping creates a new array, so adding the event's own channel below doesn't change the
  // server's data. A channel without a kind counts as text.
  const channels: NonNullable<ServerEvent['channel']>[] = (data?.channels ?? []).map(({ id, kind = 'text', title }) => ({
    id,
    kind,
    title,
  }));
  const present = event?.channel;
  if (present && !channels.some(({ id }) => id === present.id)) channels.push(present);
  return [
    ['', 'Где проходит — не указано'],
    ...channels.map((channel): [string, string] => [String(channel.id), `${isVoice(channel) ? '🔊' : '#'} ${channel.title}`]),
  ];
}

/** Creates an event or edits one. */
export function editEvent(server: ServerView, event: ServerEvent | undefined, done: () => unknown): void {
  const path = `/api/servers/${server.chat.id}/events`;
  // Made once per sheet, so that repeated attempts to create the event go through the same
  // resender.
  const resend = resender();
  /** Stays empty, and isn't sent, until the user changes the cover. */
  let picture: { cover?: string } = {};
  const { el, close, signal } = formSheet({
    title: event ? 'Событие' : 'Новое событие',
    full: true,
    body: html`
      <form class="form">
        ${field('title', 'Название (например, «Турнир по CS2»)', { value: event?.title, max: LENGTHS.event })}
        <div class="srv-times">
          ${field('starts_at', 'Начало', { type: 'datetime-local', value: toLocalInput(event?.starts_at ?? suggestedStart()) })}
          ${field('ends_at', 'Конец (необязательно)', { type: 'datetime-local', value: event?.ends_at && toLocalInput(event.ends_at) })}
        </div>
        ${selectField('topic_id', 'Канал', places(server, event), String(event?.channel?.id ?? ''))}
        ${field('place', 'Место / сервер игры (необязательно)', { value: event?.place, max: LENGTHS.event })}
        ${field('description', 'Описание', { value: event?.description, max: LENGTHS.eventAbout, lines: true })}
        <button type="button" class="btn wide" data-act="cover">${icon('image', 20)}${event?.cover ? 'Сменить обложку' : 'Обложка'}</button>
      </form>`,
    foot: html`<button type="button" class="btn primary wide">${event ? 'Сохранить' : 'Создать событие'}</button>`,
  });
  // The button is in the sheet's foot, outside the form element, so it has to be handed to
  // bindForm() explicitly.
  const save = $('.sheet-foot > .btn', el)!;
  onActs(el, {
    cover: (button) =>
      void choosePicture(button, save, 'event.jpg', signal)
        .then((url) => {
          // Without an address, for example if no picture was chosen, an earlier choice of cover
          // is kept.
          if (!url) return;
          picture = { cover: url };
          toast('Обложка загружена');
        })
        .catch(showError),
  });
  const form = $<HTMLFormElement>('form', el)!;
  // Returns the event's present values under the names of the form's fields, with times in the
  // format of the inputs. The whole list is fetched to find the one event; if it is no longer
  // there, the empty result leaves the form with nothing to take over.
  const load = async (): Promise<Record<string, unknown>> => {
    const { events } = await api.get(path, { as: serverEvents, signal });
    const now = events.find(({ id }) => id === event?.id);
    if (!now) return {};
    const { title, place, description, starts_at, ends_at, channel } = now;
    return {
      title,
      place,
      description,
      topic_id: channel?.id,
      starts_at: toLocalInput(starts_at),
      ends_at: ends_at && toLocalInput(ends_at),
    };
  };
  // A new event has no saved state to follow.
  if (event) followChat(server.chat.id, load, (now) => takeOver(form, now), signal);
  bindForm(form, {
    button: save,
    // Only the start is required here; the end may stay empty.
    check: ({ starts_at }) => ({ starts_at: !fromLocalInput(starts_at) && 'Укажите время начала' }),
    async submit({ title, starts_at, ends_at, topic_id, place, description }) {
      const body = {
        title,
        place,
        description,
        starts_at: fromLocalInput(starts_at),
        ends_at: fromLocalInput(ends_at),
        // An empty value means no channel, while "0" is the general channel.
        topic_id: topic_id ? Number(topic_id) : null,
      };
      const own = event && `${path}/${event.id}`;
      // An edit sends the part of the body that touched() selects, so fields left alone don't
      // overwrite what others have saved. The queue is named after the event's path, which is also
      // the name the event list uses for deleting, so both wait for each other.
      if (own) await inTurn(own, () => api.patch(own, { ...touched(form, body), ...picture }));
      else await resend({ ...body, ...picture }, (key) => api.post(path, { ...body, ...picture, key }));
      // Reached only after the request succeeded. If it fails, the sheet stays open with
      // everything the user has typed.
      toast(event ? 'Сохранено' : 'Событие создано 📅');
      close();
      done();
      await server.reload();
    },
  });
}

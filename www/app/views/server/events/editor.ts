import { api } from '#core/api';
import { resender } from '#core/net/resend';
import { inTurn } from '#core/wishes';
import { onActs, showError } from '#kit/actions';
import { bindForm, field, selectField } from '#kit/form';
import { $, html } from '#kit/html';
import { icon } from '#kit/icons';
import { toast } from '#kit/toast';
import { formSheet } from '#kit/unsaved';
import { isVoice } from '../channels/grouping';
import type { ServerView } from '../page/view';
import { choosePicture } from '../picture';
import type { ServerEvent } from '../types';
import { fromLocalInput, suggestedStart, toLocalInput } from './times';
import './list.css';

/** Where an event can take place: any channel, and the one that it has, though that be gone from the list. */
function places({ data }: ServerView, event?: ServerEvent): [value: string, label: string][] {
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

/** Makes an event of a server, or changes one. */
export function editEvent(server: ServerView, event: ServerEvent | undefined, done: () => unknown): void {
  const path = `/api/servers/${server.chat.id}/events`;
  const resend = resender();
  let cover = event?.cover ?? null;
  const { el, close, signal } = formSheet({
    title: event ? 'Событие' : 'Новое событие',
    full: true,
    body: html`
      <form class="form">
        ${field('title', 'Название (например, «Турнир по CS2»)', { value: event?.title, max: 100 })}
        <div class="srv-times">
          ${field('start', 'Начало', { type: 'datetime-local', value: toLocalInput(event?.starts_at ?? suggestedStart()) })}
          ${field('end', 'Конец (необязательно)', { type: 'datetime-local', value: event?.ends_at && toLocalInput(event.ends_at) })}
        </div>
        ${selectField('channel', 'Канал', places(server, event), String(event?.channel?.id ?? ''))}
        ${field('place', 'Место / сервер игры (необязательно)', { value: event?.place, max: 100 })}
        ${field('description', 'Описание', { value: event?.description, max: 2000, lines: true })}
        <button type="button" class="btn wide" data-act="cover">${icon('image', 20)}${cover ? 'Сменить обложку' : 'Обложка'}</button>
      </form>`,
    foot: html`<button type="button" class="btn primary wide">${event ? 'Сохранить' : 'Создать событие'}</button>`,
  });
  const save = $('.sheet-foot > .btn', el)!;
  onActs(el, {
    cover: (button) =>
      void choosePicture(button, save, 'event.jpg', signal)
        .then((url) => {
          if (!url) return;
          cover = url;
          toast('Обложка загружена');
        })
        .catch(showError),
  });
  bindForm($<HTMLFormElement>('form', el)!, {
    button: save,
    check: ({ start }) => ({ start: !fromLocalInput(start) && 'Укажите время начала' }),
    async submit({ title, start, end, channel, place, description }) {
      const body = {
        ...{ title, place, description, cover },
        starts_at: fromLocalInput(start),
        ends_at: fromLocalInput(end),
        // The general channel has the id 0.
        topic_id: channel ? Number(channel) : null,
      };
      const own = event && `${path}/${event.id}`;
      if (own) await inTurn(own, () => api.patch(own, body));
      else await resend(body, (key) => api.post(path, { ...body, key }));
      toast(event ? 'Сохранено' : 'Событие создано 📅');
      close();
      done();
      await server.reload();
    },
  });
}

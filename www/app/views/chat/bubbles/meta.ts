import { dayMonth, fnum, hm } from '#common/format';
import type { Message } from '#common/types';
import { isRead } from '#core/chats/readmarks';
import { $, type Html, h, html, trusted } from '#kit/html';
import { icon } from '#kit/icons';
import type { ChatView } from '../view';

/** Gives an icon a name for screen readers. */
const named = (words: string, sign: Html): Html =>
  trusted(sign.toString().replace('aria-hidden="true"', `role="img" aria-label="${words}"`));

const WAITING = named('Отправляется', icon('clock', 14));
const SENT = named('Отправлено', icon('check', 16));
const READ = named('Прочитано', icon('checks', 16, 'tick'));

function tick(view: ChatView, message: Message): Html | null {
  if (message.pending || message.id === null) return WAITING;
  // Saved messages have no other reader.
  if (view.chat.saved) return null;
  return isRead(view.chat, message) ? READ : SENT;
}

/** The time of a message with its marks. It floats at the end of a text, lies `over` a picture or stands `below` a sticker. */
export function metaHtml(view: ChatView, message: Message, own: boolean, place: '' | 'over' | 'below' = ''): Html {
  const { imported } = message;
  const words = [message.edited_at && 'изм.', hm(message.created_at)];
  return html`<span class="${place ? `meta ${place}` : 'meta'}">${
    imported && html`<span class="tag" title="Импортировано">импорт</span>`
  }${view.isChannel && html`${icon('eye', 14)}${fnum(message.views ?? 0)} · `}${words.filter(Boolean).join(' ')}${own && !imported && tick(view, message)}</span>`;
}

export function setRead(row: HTMLElement): void {
  $('.meta > [data-i="check"]', row)?.replaceWith(h(READ));
}

/** "5 мая", with the time unless `allDay`. */
export const whenLabelShort = (time: number, allDay?: boolean): string => dayMonth(time) + (allDay ? '' : `, ${hm(time)}`);

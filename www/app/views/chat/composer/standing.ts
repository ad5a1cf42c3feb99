import { kindName } from '#common/chats/kindname';
import { dayLabel, hm, sameDay } from '#common/format';
import { coins } from '#common/money';
import type { Chat } from '#common/types';
import { api } from '#core/api';
import { ignore } from '#core/async';
import { fetchChat, upsertChat } from '#core/chats/chats';
import { toggleSound } from '#core/chats/muting';
import { state } from '#core/state';
import { busy } from '#kit/actions';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { subscribeToChannel, toggleBlock } from '#screens';
import { sendText } from '../sending/send';
import type { ChatView } from '../view';

export type Standing = 'paid' | 'join' | 'blocked' | 'restricted' | 'silenced' | 'held' | 'closed' | 'mute' | 'start' | 'field';

/** What the foot of the conversation shows: the text field, or a button or note in its place. */
export function standing(view: ChatView): Standing {
  const { chat } = view;
  if (!chat.member) return chat.sub_price ? 'paid' : 'join';
  if (chat.i_blocked) return 'blocked';
  if (chat.write_restricted) return 'restricted';
  if ((chat.silenced_until ?? 0) > Date.now()) return 'silenced';
  if (chat.cant_write && (chat.cant_write.until ?? Number.POSITIVE_INFINITY) > Date.now()) return 'held';
  if (view.topicClosed) return 'closed';
  // Editors without the right to post still need the field to correct a post.
  if (!view.canPost) return view.writing.editing ? 'field' : 'mute';
  const silent = view.loaded && !state.msgs.get(view.id)?.length;
  return chat.type === 'private' && chat.peer?.is_bot && silent ? 'start' : 'field';
}

const button = (act: string, name: IconName, label: string): Html =>
  html`<button class="btn" data-act="${act}">${icon(name, 20)}${label}</button>`;
const first = (act: string, label: string): Html => html`<button class="btn primary" data-act="${act}">${label}</button>`;
const note = (name: IconName, text: string): Html => html`<div class="composer-note">${icon(name, 18)}<span>${text}</span></div>`;

/** A mute longer than this (ms) is shown as one for good: the service stores those as a year. */
const LONG = 300 * 86_400_000;

function silence(until: number): string {
  const end = sameDay(until, Date.now()) ? hm(until) : `${dayLabel(until)}, ${hm(until)}`;
  return `Администраторы запретили вам писать${until - Date.now() > LONG ? '' : ` до ${end}`}`;
}

/** The contents of the foot when there is no text field. */
export const INSTEAD: Record<Exclude<Standing, 'field'>, (view: ChatView) => Html> = {
  paid: ({ chat }) => {
    const price = `${coins(chat.sub_price)} / мес`;
    return button('subscribe', 'star', `Подписаться · ${price}`);
  },
  join: ({ chat, isChannel }) => first('join', isChannel ? 'Подписаться' : `Вступить ${kindName(chat).into}`),
  blocked: () => button('unblock', 'unlock', 'Разблокировать'),
  // The same words for a block, a privacy setting and a closed account: the user must not learn which one it is.
  restricted: () => note('block', 'Сообщение не доставлено'),
  silenced: ({ chat }) => note('lock', silence(chat.silenced_until ?? 0)),
  held: ({ chat }) => {
    const { why, until } = chat.cant_write!;
    return note('lock', until ? `Можно будет писать через ${Math.ceil((until - Date.now()) / 60_000)} мин` : why);
  },
  closed: ({ chat, topic }) => {
    if (!chat.server) return note('lock', 'Тема закрыта — писать могут только администраторы');
    return note('lock', topic?.closed ? 'Пишут только администраторы' : 'В этом канале у вас нет права писать');
  },
  mute: ({ chat }) => (chat.muted ? button('mute', 'bell', 'Включить звук') : button('mute', 'bellOff', 'Выключить звук')),
  start: () => first('start', 'Запустить'),
};

/** The actions of these buttons. They don't redraw the foot: the chat's new record does, as an event. */
export const standingActs = (view: ChatView) => ({
  subscribe: () => subscribeToChannel(view.chat),
  join: (pressed: HTMLElement) => void busy(pressed, () => join(view)),
  mute: (pressed: HTMLElement) => void busy(pressed, () => toggleSound(view.chat)),
  unblock: (pressed: HTMLElement) => void busy(pressed, () => unblock(view)),
  start: () => void sendText(view, '/start'),
});

async function join({ id, chat, isChannel }: ChatView): Promise<void> {
  upsertChat(await api.post<Chat>(`/api/chats/${id}/join`));
  haptic(20);
  toast(isChannel ? 'Вы подписались на канал 🎉' : `Вы вступили ${kindName(chat).into} 🎉`);
}

async function unblock({ id, peer }: ChatView): Promise<void> {
  if (!peer || (await toggleBlock(peer, true)) !== false) return;
  upsertChat({ id, i_blocked: false });
  await fetchChat(id).catch(ignore);
}

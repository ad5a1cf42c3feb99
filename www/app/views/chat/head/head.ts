import { plural, pluralForm } from '#common/format';
import { lastSeen } from '#common/people/lastseen';
import type { ActiveCall, Chat, ChatMember } from '#common/types';
import { rankTag, roleTag } from '#components/ranks';
import { topicTile } from '#components/topictile';
import { running } from '#core/calls';
import { typingText } from '#core/chats/typingtext';
import { previewText } from '#core/messages/preview';
import { faceOf, peerOf } from '#core/people/presence';
import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { fill, type Html, html, none } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { titleIcons, vb } from '#kit/names';
import { typingDots } from '#kit/people';
import { hasChatMenu } from '../menu/chatmenu';
import type { ChatView } from '../view';

const drawn = new WeakMap<Element, string>();

/** Draws a part of the page only when its markup has changed: pictures would flicker, and the focus would be lost. */
function draw(element: Element, content: Html): void {
  const markup = content.toString();
  if (drawn.get(element) === markup) return;
  drawn.set(element, markup);
  fill(element, content);
}

const iconButton = (act: string, sign: IconName, label: string): Html =>
  html`<button class="icon-btn" data-act="${act}" aria-label="${label}">${icon(sign)}</button>`;

export function renderHead(view: ChatView): void {
  const { chat, topic } = view;
  view.el.ariaLabel = topic?.title ?? chat.title;
  view.el.toggleAttribute('data-covert', !!chat.locked || !!chat.hidden || view.isSecret);
  const info = topic ? topicInfo(view) : chatInfo(chat);
  const opens = !chat.saved;
  draw(
    view.$('.head-info')!,
    html`
      <h1 aria-label="${view.el.ariaLabel}">${opens ? html`<button class="peer" data-act="about">${info}</button>` : html`<div class="peer">${info}</div>`}</h1>
      ${callButtons(view).map((button) => iconButton(...button))}
      ${hasChatMenu(view) && iconButton('chat-menu', 'more', 'Ещё')}`,
  );
  renderStatus(view);
  renderCall(view);
}

const lines = (title: Html): Html => html`<span class="grow"><span class="title">${title}</span><span class="status"></span></span>`;

function topicInfo({ topic }: ChatView): Html {
  return html`${topicTile(topic!)}${lines(html`${topic?.closed && icon('lock', 15)}<span class="name">${topic?.title}</span>`)}`;
}

function chatInfo(chat: Chat): Html {
  const title = html`
    ${chat.secret && icon('lock', 15)}${titleIcons(chat)}<span class="name">${chat.title}</span>${vb(peerOf(chat) ?? chat)}${chat.muted && icon('bellOff', 15)}`;
  return html`${avatar(faceOf(chat), 42, { online: false })}${lines(title)}`;
}

/** The call buttons of the chat's head: action, icon and label. */
export function callButtons({ chat, topic, isAdmin }: Pick<ChatView, 'chat' | 'topic' | 'isAdmin'>): [string, IconName, string][] {
  if (topic || chat.saved) return [];
  if (chat.type === 'channel') return isAdmin ? [['stream', 'live', 'Прямой эфир']] : [];
  const may =
    chat.type === 'group'
      ? chat.member && (chat.my_perms?.start_calls || chat.active_call)
      : chat.peer && !chat.peer.is_bot && !chat.i_blocked && !chat.write_restricted;
  if (!may) return [];
  return [
    ['video-call', 'video', 'Видеозвонок'],
    ['call', 'phone', 'Позвонить'],
  ];
}

export function renderStatus(view: ChatView): void {
  const line = view.$('.peer .status');
  if (!line) return;
  const typing = typingText(view.id);
  const online = !view.topic && !!peerOf(view.chat)?.online;
  view.$('.peer .avatar')?.classList.toggle('online', online && view.chat.type === 'private');
  line.classList.toggle('on', !!typing || online);
  const rest = view.topic ? view.chat.title : statusText(view.chat);
  // The lock icon beside the title says "secret" already: phones hide the words, to leave room for the last visit.
  const secret = view.chat.type === 'secret' && html`<span class="secret-words">секретный чат · </span>`;
  draw(line, typing ? html`${typingDots}${typing}` : html`${secret}${rest}`);
}

/** The line below the title: the other person's last visit, or the number of members. */
export function statusText(chat: Chat): string {
  if (chat.saved) return 'заметки для себя';
  if (chat.type === 'private' || chat.type === 'secret') return lastSeen(peerOf(chat));
  const count = chat.members_count ?? 0;
  if (chat.type === 'channel') return plural(count, 'подписчик', 'подписчика', 'подписчиков');
  const seen = chat.members?.filter((member) => state.presence.get(member.id)?.online ?? member.online).length ?? 0;
  // Of a large group only some members are loaded: the `online_count` of the record may be higher.
  const online = chat.members && chat.members.length >= count ? seen : Math.max(seen, chat.online_count ?? 0);
  return plural(count, 'участник', 'участника', 'участников') + (online > 1 ? `, ${online} в сети` : '');
}

export function renderPinned(view: ChatView): void {
  const bar = view.$('.pinned')!;
  const message = view.pinned;
  bar.hidden = !message;
  const end = view.canPin ? iconButton('unpin', 'close', 'Открепить') : html`<span class="icon-btn">${icon('pin', 20)}</span>`;
  const text = html`<button class="grow" data-act="pinned"><b>Закреплённое сообщение</b><span class="name">${previewText(message)}</span></button>`;
  draw(bar, message ? html`${text}${end}` : none);
}

/** A running call's title, the number of people in it, and the label of the button. */
export function callLine({ mode, count }: Pick<ActiveCall, 'mode' | 'count'>): [string, string, string] {
  const people = plural(count, 'участник', 'участника', 'участников');
  if (mode === 'room') return ['Голосовая комната', people, 'Войти'];
  if (mode !== 'stream') return ['Групповой звонок', people, 'Войти'];
  const viewers = Math.max(0, count - 1);
  return ['🔴 Прямой эфир', `${viewers} ${pluralForm(viewers, 'зритель', 'зрителя', 'зрителей')}`, 'Смотреть'];
}

export function renderCall(view: ChatView): void {
  const { active_call: call, voice_room: room, type } = view.chat;
  const bar = view.$('.call')!;
  bar.hidden = !(call || room) || !!view.topic || !(type === 'group' || type === 'channel');
  if (bar.hidden) return;
  const [title, text, button] = call ? callLine(call) : ['Голосовая комната', 'Сейчас никого нет — зайдите первым', 'Войти'];
  // The button leads back into the call that the user is in, or to the stream that they host.
  const isBack = running.group?.chatId === view.id || (call?.mode === 'stream' && call.host === state.me?.id);
  const faces = call
    ? html`<span class="faces">${call.participants.slice(0, 3).map((user) => avatar(user, 26))}</span>`
    : icon('headphones', 24);
  draw(
    bar,
    html`${faces}<span class="grow"><b>${title}</b><span class="name">${text}</span></span><button class="btn primary small" data-act="join-call">${isBack ? 'Вернуться' : button}</button>`,
  );
}

/** Members by id. Each row looks one up, and a group may have thousands. */
const membersOf = new WeakMap<ChatMember[], Map<number, ChatMember>>();

function memberOf({ members }: Chat, id: number): ChatMember | undefined {
  if (!members) return undefined;
  let known = membersOf.get(members);
  if (!known) membersOf.set(members, (known = new Map(members.map((member) => [member.id, member]))));
  return known.get(id);
}

/** The label after a member's name in a group: their role or title. */
export function memberTag({ chat }: Pick<ChatView, 'chat'>, userId: number): Html | null {
  const member = memberOf(chat, userId);
  if (!member) return null;
  return roleTag(chat, member) ?? rankTag(member);
}

/*
 * Draws the quick buttons of the page about a chat and supplies the handlers behind them. Markup
 * and handlers meet only through the data-act names, so a name changed in one place has to change
 * in the other. The handlers read the chat from the page object at the moment of the click, so
 * they work with the latest record and not with the one that the buttons were drawn from.
 */
import type { Chat } from '#common/types';
import { leaveAsked } from '#components/leave';
import { isAdmin } from '#components/members';
import { pickUsers, shareToChats } from '#components/pickers';
import { api } from '#core/api';
import { fetchChat, loadMembers, upsertChat } from '#core/chats/chats';
import { toggleSound } from '#core/chats/muting';
import { postText } from '#core/messages/outbox';
import { type Act, busy } from '#kit/actions';
import { copyText } from '#kit/clipboard';
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { toast } from '#kit/toast';
import { openManage, subscribeToChannel } from '#screens';
import type { About } from './about';
import { linkOf } from './identity';

const action = (act: string, sign: IconName, label: string, cls = ''): Html =>
  html`<button type="button" class="qa ${cls}" data-act="${act}">${icon(sign)}${label}</button>`;

/**
 * Ownership is checked before the type, so the owner of a channel reads "Удалить" and not
 * "Отписаться".
 */
function leaveLabel({ role, type }: Chat): string {
  if (role === 'owner') return 'Удалить';
  return type === 'channel' ? 'Отписаться' : 'Выйти';
}

/** The row of buttons for the most frequent actions. */
export function quickActions({ chat, moderates }: About): Html {
  // The settings button needs both moderates, fixed when the page opened, and isAdmin of the
  // current record. A user who loses the role meanwhile loses the button; one who gains it has to
  // open the page again.
  const { member, muted, type } = chat;
  return html`<div class="qa-row">
    ${member ? action('sound', muted ? 'bellOff' : 'bell', muted ? 'Вкл. звук' : 'Звук') : action('join', 'plus', type === 'channel' ? 'Подписаться' : 'Вступить', 'primary')}
    ${member && type === 'group' && action('add', 'addUser', 'Добавить')}
    ${action('share', 'share', 'Переслать')}
    ${moderates && isAdmin(chat) && action('settings', 'settings', 'Настройки')}
    ${member && action('leave', 'logout', leaveLabel(chat), 'danger')}
  </div>`;
}

async function join({ id, chat }: About): Promise<void> {
  // A channel with a price goes through the subscription and doesn't reach the join request below.
  if (chat.sub_price) return subscribeToChannel(chat);
  upsertChat(await api.post<Chat>(`/api/chats/${id}/join`));
}

async function addPeople(about: About): Promise<void> {
  const { id } = about;
  await loadMembers(id);
  // Read from about.chat only after the members have loaded, so that the picker can leave out
  // those who are already here.
  const exclude = about.chat.members?.map((member) => member.id);
  const users = await pickUsers({ title: 'Добавить участников', button: 'Добавить', exclude });
  if (!users?.length) return;
  await api.post(`/api/chats/${id}/members`, { user_ids: users.map((user) => user.id) });
  await fetchChat(id);
  toast('Участники добавлены');
}

/** The actions of the page's buttons. They needn't redraw: the page follows the chat's record. */
export function acts(about: About): Record<string, Act> {
  const waiting = (run: (about: About) => Promise<void>) => (button: HTMLElement) => void busy(button, () => run(about));
  return {
    sound: waiting(({ chat }) => toggleSound(chat)),
    join: waiting(join),
    add: waiting(addPeople),
    share() {
      const { title, username } = about.chat;
      const text = username ? `${title}\n@${username}` : title;
      shareToChats((target) => postText(target.id, { type: 'text', text }));
    },
    settings: () => openManage(about.id),
    leave: waiting(({ chat }) => leaveAsked(chat)),
    link: () => copyText(linkOf(about.chat), 'Ссылка скопирована'),
  };
}

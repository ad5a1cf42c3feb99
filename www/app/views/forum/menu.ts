/*
 * Offers the actions for a forum and for a single topic, and carries out the chosen one. Each
 * entry of a sheet holds a function, which runs only after the sheet has given it back. Which
 * entries appear depends on the user's role, the rights in the `ForumView` and the state of the
 * topic. Actions that change what the topic list shows reload it afterwards.
 */
import { quoted } from '#common/format';
import type { Chat, Topic } from '#common/types';
import { closeTopic, isTopic, muteTopic, setKind, turnTopic } from '#components/topics';
import { api } from '#core/api';
import { isTopicMuted, toggleSound } from '#core/chats/muting';
import { readAll, readTopicTo } from '#core/chats/reading';
import { isMe } from '#core/state';
import { wish, wished } from '#core/wishes';
import { confirmDlg } from '#kit/dialog';
import { actionSheet } from '#kit/sheet';
import { haptic } from '#kit/touch';
import { openChatInfo, openManage } from '#screens';
import { editTopic } from './edit';
import type { ForumView } from './view';

/** Creates a topic and opens it. */
export async function createTopic(forum: ForumView): Promise<void> {
  // Null stands for "no topic yet". If the forum has no icons of its own, the editor uses its
  // default set.
  const topic = await editTopic(forum.chat, null, forum.icons);
  if (!topic) return;
  // Not awaited, so the new topic opens without waiting for the list.
  void forum.list.reload();
  await forum.open(topic);
}

async function turnOff(chat: Chat): Promise<void> {
  const text = 'Сообщения всех тем окажутся в одной общей ленте. Темы можно будет включить снова.';
  if (await confirmDlg('Выключить темы?', text, 'Выключить', true)) await setKind(chat, 'forum', false);
}

/** The menu of a forum. Its page follows the chat's record by itself. */
export async function forumMenu(forum: ForumView): Promise<void> {
  const { chat } = forum;
  const { id, role, muted } = chat;
  const isAdmin = role === 'owner' || role === 'admin';
  // Undefined until the topics have loaded; the entry for closing the general topic is then left
  // out.
  const general = forum.topics.find((topic) => topic.general);
  const generalOf = `general topic of ${id}`;
  // Uses the same name as `wish` below, so the label can follow a change that is still on its way,
  // not just the loaded state.
  const closed = wished(generalOf, !!general?.closed);
  const run = await actionSheet<() => unknown>(
    [
      { label: 'Информация', icon: 'info', value: () => openChatInfo(id) },
      forum.canCreate && { label: 'Новая тема', icon: 'plus', value: () => createTopic(forum) },
      {
        label: muted ? 'Включить уведомления' : 'Отключить уведомления',
        icon: muted ? 'bell' : 'bellOff',
        value: () => toggleSound(chat),
      },
      {
        label: 'Отметить всё прочитанным',
        icon: 'checks',
        async value() {
          // The list loads after the service has been told, so that it gets the new unread counts.
          await readAll(id);
          await forum.list.reload();
        },
      },
      isAdmin &&
        general && {
          label: closed ? 'Открыть «Общее»' : 'Закрыть «Общее»',
          sub: closed ? '' : 'Писать в общую тему смогут только администраторы',
          icon: 'lock',
          async value() {
            const send = () => api.post(`/api/chats/${id}/topics/general`, { closed: !closed });
            // `to` is the opposite of what the label showed, while `from` is what was loaded. If
            // the topic was loaded as open but is already wished closed, the entry offers opening:
            // both are false, and `closed: false` is sent.
            await wish(generalOf, { from: !!general.closed, to: !closed, send });
            await forum.list.reload();
          },
        },
      isAdmin && { label: 'Управление группой', icon: 'settings', value: () => openManage(id) },
      role === 'owner' && {
        label: 'Сделать сервером',
        sub: 'голосовые и видеоканалы',
        icon: 'gamepad',
        value: () => setKind(chat, 'server', true),
      },
      isAdmin && {
        label: 'Выключить темы',
        sub: 'Все сообщения снова в одной ленте',
        icon: 'chat',
        danger: true,
        value: () => turnOff(chat),
      },
    ],
    chat.title,
  );
  // Nothing runs when the sheet gives back no choice. Awaiting the action passes its errors on to
  // the caller, which shows them.
  await run?.();
}

async function deleteTopic({ id, title }: Topic): Promise<void> {
  const text = 'Все сообщения темы будут удалены для всех участников.';
  // Without a confirmation nothing is sent, and the function ends normally.
  if (await confirmDlg(`Удалить тему ${quoted(title)}?`, text, 'Удалить', true)) await api.del(`/api/topics/${id}`);
}

export async function topicMenu(forum: ForumView, topic: Topic): Promise<void> {
  haptic(10);
  const { chat, isStaff } = forum;
  const { id, title, general, unread, last_message: last } = topic;
  // The author of a topic may change or close it without being staff. The general topic is
  // excluded even for staff.
  const own = !general && (isStaff || isMe({ id: topic.created_by }));
  const muted = isTopicMuted(chat, id);
  /** Loads the list again after a change. */
  const then = (change: () => Promise<unknown>) => async () => {
    // If the change fails, the reload is skipped and the error goes on to whoever runs the entry.
    // A cancelled dialog isn't an error, so the list loads again then too.
    await change();
    await forum.list.reload();
  };
  const run = await actionSheet<() => unknown>(
    [
      { label: 'Открыть', icon: 'chat', value: () => forum.open(topic) },
      !general &&
        isStaff && {
          label: isTopic(topic, 'pinned') ? 'Открепить' : 'Закрепить',
          icon: 'pin',
          value: then(() => turnTopic(topic, 'pinned')),
        },
      own && { label: 'Изменить', icon: 'edit', value: then(() => editTopic(chat, topic, forum.icons)) },
      own && { label: isTopic(topic, 'closed') ? 'Открыть тему' : 'Закрыть тему', icon: 'lock', value: then(() => closeTopic(topic)) },
      {
        label: muted ? 'Включить звук темы' : 'Отключить звук темы',
        sub: muted ? '' : 'Уведомления из этой темы не будут приходить',
        icon: muted ? 'bell' : 'bellOff',
        // No reload is needed: muting is read from the chat, not from the loaded topics.
        value: () => muteTopic(chat, id),
      },
      !!unread && !!last?.id && { label: 'Отметить прочитанной', icon: 'checks', value: () => readTopicTo(chat.id, id, last.id!) },
      !general &&
        isStaff && {
          label: 'Удалить тему',
          sub: 'Вместе со всеми сообщениями',
          icon: 'trash',
          danger: true,
          value: then(() => deleteTopic(topic)),
        },
    ],
    title,
  );
  await run?.();
}

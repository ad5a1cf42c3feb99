/*
 * Shows the actions for one channel and runs the chosen one. Each entry of the sheet has a
 * function as its value, so nothing happens until the sheet has closed with a choice. Which
 * entries appear depends on the channel's kind, the user's rights and the unread count.
 */
import type { ServerChannel } from '#common/records/server';
import { isTopicMuted, toggleTopicSound } from '#core/chats/muting';
import { readTopicTo } from '#core/chats/reading';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import type { ServerView } from '../page/view';
import { editVoiceStatus } from '../voice/menu';
import { deleteChannel, editChannel, moveChannel } from './editor';
import { openChannel, readChannel } from './enter';
import { isVoice } from './grouping';
import { channelTarget, openOverwrites } from './overwrites';

export async function channelMenu(server: ServerView, channel: ServerChannel): Promise<void> {
  haptic(10);
  const { chat, data } = server;
  const { id, title, unread, last_message: last } = channel;
  const talks = isVoice(channel);
  // Undefined while the server's data hasn't loaded, which hides the entries for managing just as
  // a missing right does.
  const manages = data?.can_channels;
  // Read once, before the sheet opens; it only decides the label and icon.
  const muted = isTopicMuted(chat, id);
  const run = await actionSheet<() => unknown>(
    [
      { label: talks ? 'Подключиться' : 'Открыть', icon: talks ? 'speaker' : 'chat', value: () => openChannel(server, channel) },
      talks && { label: 'Текстовый чат канала', icon: 'chat', value: () => readChannel(server, channel) },
      talks &&
        (channel.can_status || manages) && {
          label: 'Статус канала',
          sub: channel.voice_status || 'Например: «Играем в CS2»',
          icon: 'edit',
          value: () => editVoiceStatus(server, channel),
        },
      manages && {
        label: 'Права канала',
        icon: 'key',
        value: () => openOverwrites(server, channelTarget(server, channel)),
      },
      !talks && {
        label: muted ? 'Включить звук канала' : 'Отключить звук канала',
        icon: muted ? 'bell' : 'bellOff',
        async value() {
          // The message follows the result of the toggle, not the earlier value, since the setting
          // may have changed while the sheet was open.
          toast((await toggleTopicSound(chat, id)) ? 'Звук канала отключён 🔕' : 'Звук канала включён');
        },
      },
      !talks &&
        !!unread && {
          label: 'Отметить прочитанным',
          icon: 'checks',
          // Reading goes up to the last message known when the menu opened. Without one, no
          // request is made.
          value: () => last?.id && readTopicTo(chat.id, id, last.id),
        },
      manages && { label: 'Настройки канала', icon: 'settings', value: () => editChannel(server, channel) },
      manages && { label: 'Выше', icon: 'arrowUp', value: () => moveChannel(server, channel, -1) },
      manages && { label: 'Ниже', icon: 'down', value: () => moveChannel(server, channel, 1) },
      manages && !channel.general && { label: 'Удалить канал', icon: 'trash', danger: true, value: () => deleteChannel(server, channel) },
    ],
    `${talks ? '🔊' : '#'} ${title}`,
  );
  // Without a choice there is no function to run. Awaiting it passes a failure on to the caller of
  // the menu.
  await run?.();
}

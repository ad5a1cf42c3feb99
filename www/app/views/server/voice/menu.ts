/*
 * Offers the actions on a voice channel and on the people in it, each limited by the rights found
 * in the server's data. Both functions ask the user first and send a request only after an answer.
 * Changing the status ends with a reload of the server, whereas the moderation orders only post
 * and show a message.
 */
import { plural } from '#common/format';
import { LENGTHS } from '#common/limits';
import type { ServerChannel } from '#common/records/server';
import { api } from '#core/api';
import { isMe } from '#core/state';
import { inTurn } from '#core/wishes';
import { ifChanged, promptDlg } from '#kit/dialog';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { joinVoice, openUser } from '#screens';
import type { ServerBase } from '../base';
import { isVoice, KIND, kindOf } from '../channels/grouping';
import { editNick } from '../people/nick';

/** Edits the status of a voice channel. */
export async function editVoiceStatus(server: ServerBase, { id, can_status, voice_status }: ServerChannel): Promise<void> {
  // Either right is enough: the one for this channel's status, or the one to manage the server's
  // channels.
  if (!can_status && !server.data?.can_channels) return;
  // Handed to the dialog through ifChanged together with the old status, where a missing status
  // counts as an empty string.
  const send = (status: string) =>
    inTurn(`status of ${id}`, () => api.post(`/api/servers/${server.chat.id}/voice/${id}/status`, { status }));
  const status = await promptDlg(
    'Статус голосового канала',
    voice_status,
    'Например: «Играем в CS2, заходите»',
    false,
    LENGTHS.voiceStatus,
    ifChanged(voice_status ?? '', send),
  );
  // Only null skips the reload. An empty string is a valid answer that clears the status.
  if (status !== null) await server.reload();
}

/** The menu of a person in a voice channel. */
export async function voiceUserMenu(server: ServerBase, channel: ServerChannel, userId: number): Promise<void> {
  const { chat, data } = server;
  const person = channel.voice?.participants.find(({ id }) => id === userId);
  // The person may have left the channel since the row was drawn; there is no menu then.
  if (!person) return;
  const { can_mute, can_deafen, can_move, can_nicks } = data ?? {};
  const other = !isMe(person);
  const nick = chat.nicks?.[userId];
  // The message appears only after the request has succeeded, as a failed one throws at the await.
  // `to` is the target channel and is passed for 'move' alone.
  const order = async (action: 'mute' | 'deafen' | 'move' | 'kick', done: string, to?: number) => {
    await api.post(`/api/servers/${chat.id}/voice/${channel.id}/mod`, { user_id: userId, action, to });
    toast(done);
  };
  // The current channel is left out of the targets. If no other voice channel remains, a message
  // replaces an empty sheet.
  const move = async () => {
    const others = data?.channels.filter((one) => isVoice(one) && one.id !== channel.id) ?? [];
    if (!others.length) return void toast('Других голосовых каналов нет');
    const to = await actionSheet(
      others.map((one) => ({
        label: one.title,
        sub: one.voice?.count ? plural(one.voice.count, 'участник', 'участника', 'участников') : 'Пусто',
        icon: KIND[kindOf(one)].icon,
        value: one.id,
      })),
      'Куда переместить',
    );
    if (to) await order('move', 'Перемещён', to);
  };
  // Each entry's value is a function, so building the menu runs nothing. Entries whose condition
  // fails become falsy values in the list. Muting, deafening, moving and disconnecting are not
  // offered for oneself, while the nickname entry depends on can_nicks alone. Someone already
  // muted or deaf doesn't get the matching entry.
  const run = await actionSheet<() => unknown>(
    [
      person.screen && {
        label: 'Смотреть трансляцию',
        sub: 'Откроется голосовой канал',
        icon: 'monitor',
        value: () => joinVoice(chat, channel, true),
      },
      { label: 'Профиль', icon: 'user', value: () => openUser(userId) },
      can_mute &&
        other &&
        !person.muted && { label: 'Выключить микрофон', icon: 'micOff', value: () => order('mute', 'Микрофон выключен') },
      can_deafen &&
        other &&
        !person.deaf && { label: 'Отключить звук', icon: 'headphonesOff', value: () => order('deafen', 'Звук отключён') },
      can_move && other && { label: 'Переместить в другой канал', icon: 'forward', value: move },
      can_mute &&
        other && { label: 'Отключить от канала', icon: 'phoneDown', danger: true, value: () => order('kick', 'Отключён от канала') },
      can_nicks && { label: 'Изменить ник на сервере', icon: 'userEdit', value: () => editNick(server, userId, nick ?? '', person.name) },
    ],
    nick ?? person.name,
  );
  // Closing the menu without a choice gives no function to run.
  await run?.();
}

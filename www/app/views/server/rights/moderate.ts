/*
 * Builds the moderation menu of a member from the rights in the server's data and the voice
 * channel that the member is in. The menu returns the chosen action as a function, which
 * `moderate` runs afterwards, so that errors from the actions it waits for end in one place.
 * Timeouts, kicks and bans go to the chat's address, muting and deafening to that of the voice
 * channel.
 */
import { LENGTHS } from '#common/limits';
import type { ServerChannel } from '#common/records/server';
import type { User } from '#common/types';
import { api } from '#core/api';
import { showError } from '#kit/actions';
import { confirmDlg, promptDlg } from '#kit/dialog';
import { type ActionItem, actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import type { ServerBase } from '../base';
import { voiceUserMenu } from '../voice/menu';

/** Values in minutes. */
const PERIODS: ActionItem<number>[] = [
  { label: '60 секунд', icon: 'clock', value: 1 },
  { label: '5 минут', icon: 'clock', value: 5 },
  { label: '10 минут', icon: 'clock', value: 10 },
  { label: '1 час', icon: 'clock', value: 60 },
  { label: '1 день', icon: 'clock', value: 1440 },
  { label: '1 неделя', icon: 'clock', value: 10_080 },
];

/** The voice channel that a member is in. */
const voiceOf = ({ data }: ServerBase, userId: number): ServerChannel | undefined =>
  data?.channels.find((channel) => channel.voice?.participants.some(({ id }) => id === userId));

/** Whether the moderation menu of a member has any action. Some rights only matter while the member is in a voice channel. */
export function mayModerate(server: ServerBase, { id }: User): boolean {
  const { can_kick, can_ban, can_timeout, can_mute, can_deafen, can_move } = server.data ?? {};
  // The right to ban is enough for a timeout as well. The three voice rights count only if
  // `voiceOf` finds a channel, so `can_mute` alone gives false for a member who isn't talking.
  // These conditions must match those of the entries in `moderate`, or the menu could open empty.
  return !!(can_kick || can_ban || can_timeout || ((can_mute || can_deafen || can_move) && voiceOf(server, id)));
}

/** Opens the moderation menu of a member. Resolves after the chosen action. */
export async function moderate(server: ServerBase, { id: userId, name }: User): Promise<void> {
  const { chat, data } = server;
  const { can_timeout, can_ban, can_mute, can_deafen, can_move, can_kick } = data ?? {};
  // Looked up once, when the menu opens; the voice actions keep using this channel.
  const voice = voiceOf(server, userId);
  const ofChat = `/api/chats/${chat.id}`;
  // 0 minutes lifts the timeout, through the same request that gives one.
  const timeout = async (minutes: number, reason?: string) => {
    await api.post(`${ofChat}/mute/${userId}`, { minutes, reason });
    toast(minutes ? 'Тайм-аут выдан' : 'Тайм-аут снят');
  };
  // `voice!` holds because the entries that call this exist only when `voice` is set.
  const inVoice = async (action: 'mute' | 'deafen', words: string) => {
    await api.post(`/api/servers/${chat.id}/voice/${voice!.id}/mod`, { user_id: userId, action });
    toast(words);
  };
  const run = await actionSheet<() => unknown>(
    [
      (can_timeout || can_ban) && {
        label: 'Тайм-аут',
        sub: 'Запретить писать, ставить реакции и говорить на время',
        icon: 'clock',
        async value() {
          const minutes = await actionSheet(PERIODS, `Тайм-аут: ${name}`);
          // Closing the list of periods gives no number, and nothing is sent. No period is 0,
          // which would lift a timeout.
          if (!minutes) return;
          // Cancelling the question for a reason doesn't cancel the timeout: null becomes an empty
          // reason and the request still goes out.
          await timeout(minutes, (await promptDlg('Причина (необязательно)', '', 'Будет видна в журнале', false, LENGTHS.reason)) ?? '');
        },
      },
      (can_timeout || can_ban) && { label: 'Снять тайм-аут', icon: 'check', value: () => timeout(0) },
      voice && can_mute && { label: 'Выключить микрофон', icon: 'micOff', value: () => inVoice('mute', 'Микрофон выключен') },
      voice && can_deafen && { label: 'Отключить звук', icon: 'headphones', value: () => inVoice('deafen', 'Звук отключён') },
      voice &&
        can_move && {
          label: 'Переместить / отключить из голосового',
          icon: 'speaker',
          // This opens another menu, whose end `moderate` doesn't wait for.
          value: () => void voiceUserMenu(server, voice, userId).catch(showError),
        },
      can_kick && {
        label: 'Выгнать с сервера',
        sub: 'Сможет вернуться по приглашению',
        icon: 'userX',
        danger: true,
        async value() {
          if (!(await confirmDlg('Выгнать с сервера?', `${name} сможет вернуться по приглашению.`, 'Выгнать', true))) return;
          await api.del(`${ofChat}/members/${userId}`);
          toast('Участник выгнан');
        },
      },
      can_ban && {
        label: 'Забанить',
        sub: 'Не сможет вернуться',
        icon: 'ban',
        danger: true,
        async value() {
          // Handed to the dialog, which sends the ban itself. Unlike with a timeout, cancelling
          // here means that nobody is banned.
          const send = (reason: string) => api.post(`${ofChat}/ban/${userId}`, { reason });
          const banned = await promptDlg(`Забанить: ${name}`, '', 'Причина (необязательно)', false, LENGTHS.reason, send);
          // Null means cancelled. An empty reason is a valid answer, so a check for truth would
          // lose its toast.
          if (banned !== null) toast('Участник забанен');
        },
      },
    ],
    name,
  );
  try {
    // `run` is null when the menu was closed without a choice.
    await run?.();
  } catch (error) {
    showError(error);
  }
}

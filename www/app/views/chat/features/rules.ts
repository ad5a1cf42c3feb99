/*
 * Changes the timed rules of a chat and its live features. Each of the three setters takes a new
 * value and gives it to `setInChat` together with the request that stores it on the service. The
 * menu entries read the same chat fields back for their labels and hints, and their conditions
 * decide who may change what.
 */
import { api } from '#core/api';
import { setInChat } from '#core/chats/setinchat';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { joinGroupCall } from '#screens';
import type { Feature } from '../feature';
import type { ChatView } from '../view';

/**
 * Pairs of a duration and its label. Zero stands for off and comes first in the lists below.
 */
type Times = readonly [seconds: number, name: string][];

const OFF = 'Выключено';
const TTL_NAMES: Times = [
  [0, OFF],
  [3600, '1 час'],
  [86_400, '1 день'],
  [604_800, '1 неделя'],
  [2_592_000, '1 месяц'],
];
/**
 * Secret chats get much shorter times, from 5 seconds, and no month.
 */
const TTL_SECRET: Times = [
  [0, OFF],
  [5, '5 секунд'],
  [30, '30 секунд'],
  [60, '1 минута'],
  [300, '5 минут'],
  [3600, '1 час'],
  [86_400, '1 день'],
  [604_800, '1 неделя'],
];
const PAUSES: Times = [
  [0, 'Выключить'],
  [10, '10 секунд'],
  [30, '30 секунд'],
  [60, '1 минута'],
  [300, '5 минут'],
  [900, '15 минут'],
];

/**
 * Resolves to the chosen seconds, or null if nothing was chosen. Zero is a real answer meaning
 * off, so callers must compare with null and not test for truth. An undefined `now` becomes 0,
 * which marks the off row as current.
 */
const pickTime = (times: Times, title: string, now = 0): Promise<number | null> =>
  actionSheet(
    times.map(([value, label]) => ({ label, value, icon: value ? 'timer' : 'close', current: value === now })),
    title,
  );

const timesOf = ({ isSecret }: ChatView): Times => (isSecret ? TTL_SECRET : TTL_NAMES);

async function pickTtl(view: ChatView): Promise<void> {
  const ttl = await pickTime(timesOf(view), view.isSecret ? 'Сообщения исчезнут через' : 'Автоудаление сообщений', view.chat.ttl);
  // Here `ttl` 0 has to get through, as it turns the timer off.
  if (ttl !== null) await setInChat(view.id, 'ttl', ttl, () => api.post(`/api/chats/${view.id}/ttl`, { ttl }));
}

async function pickPause({ id, chat }: ChatView): Promise<void> {
  const seconds = await pickTime(PAUSES, 'Медленный режим', chat.slow_mode);
  if (seconds === null) return;
  // The field in the chat is `slow_mode`, while the request calls the same number `seconds`.
  await setInChat(id, 'slow_mode', seconds, () => api.post(`/api/chats/${id}/slowmode`, { seconds }));
  // Comes after the await, so a failed change shows no such message.
  toast(seconds ? 'Медленный режим включён' : 'Медленный режим выключен');
}

async function toggleRoom({ id, chat }: ChatView): Promise<void> {
  // The new state is fixed before the change starts. The request and the message below both use
  // it, whatever happens to `chat.voice_room` meanwhile.
  const on = !chat.voice_room;
  await setInChat(id, 'voice_room', on, () => api.post(`/api/chats/${id}/voice-room`, { enabled: on }));
  toast(on ? 'Голосовая комната включена 🎧' : 'Голосовая комната выключена');
}

/**
 * Shared by slow mode and the voice room, which exist for groups alone. Being an admin isn't
 * enough without membership.
 */
const runsGroup = ({ chat, isAdmin }: ChatView): boolean => !!chat.member && isAdmin && chat.type === 'group';

/** Auto-delete, slow mode, streams and the voice room. */
export const feature: Feature = {
  chatMenu: [
    {
      key: 'autoDelete',
      icon: 'timer',
      label: ({ isSecret }) => (isSecret ? 'Таймер самоуничтожения' : 'Автоудаление'),
      // An unset timer is looked up as 0. For example, 86 400 finds "1 день", and unset finds the
      // off label.
      sub: (view) => timesOf(view).find(([seconds]) => seconds === (view.chat.ttl ?? 0))?.[1] ?? OFF,
      // In private and secret chats either side may set the timer; in other chats it takes an
      // admin.
      when: ({ chat, isAdmin }) => chat.member && (chat.type === 'private' || chat.type === 'secret' || isAdmin),
      run: pickTtl,
    },
    {
      key: 'slowMode',
      icon: 'timer',
      label: 'Медленный режим',
      sub: ({ chat }) => (chat.slow_mode ? `${chat.slow_mode} с между сообщениями` : 'Выключен'),
      when: runsGroup,
      run: pickPause,
    },
    {
      key: 'stream',
      icon: 'live',
      label: 'Начать прямой эфир',
      // Like `runsGroup`, but channels can stream as well.
      when: ({ chat, isAdmin }) => chat.member && isAdmin && (chat.type === 'group' || chat.type === 'channel'),
      run: ({ chat }) => joinGroupCall(chat, true, 'stream'),
    },
    {
      key: 'voiceRoom',
      icon: 'headphones',
      label: ({ chat }) => (chat.voice_room ? 'Выключить голосовую комнату' : 'Голосовая комната'),
      // The hint explains the room while it is off; once it is on, the label says enough.
      sub: ({ chat }) => (chat.voice_room ? '' : 'Постоянный голосовой канал'),
      when: runsGroup,
      run: toggleRoom,
    },
  ],
};

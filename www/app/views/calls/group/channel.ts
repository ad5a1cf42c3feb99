import { quoted } from '#common/format';
import type { ActiveCall, Chat, ServerFrames } from '#common/types';
import { api } from '#core/api';
import { running } from '#core/calls';
import { all, checkCall, checkChat, number, record, text } from '#core/records';
import { toast } from '#kit/toast';
import { openServer } from '#screens';
import type { GroupCall } from './call';
import { joinGroupCall } from './join';

/** A voice or video channel of a server. A missing right counts as granted. */
export interface VoiceChannel {
  id: number;
  title: string;
  kind?: string;
  /** The greatest number of participants; 0 for no limit. */
  user_limit?: number;
  can_connect?: boolean;
  can_stream?: boolean;
  can_video?: boolean;
  can_vad?: boolean;
  voice?: ActiveCall | null;
}

const channel = record<VoiceChannel>({ id: number, title: text, kind: text, user_limit: number, voice: checkCall }, ['id'], { title: '' });
const answer = record<{ chat: Chat; channels: VoiceChannel[] }>({ chat: checkChat, channels: all(channel) }, ['chat', 'channels']);

/**
 * Joins a channel of a server, leaving the one that the user is in. What they had switched off there stays off. A
 * voice channel starts minimised, unless `watch` is set.
 */
export function joinVoice(server: Chat, channel: VoiceChannel, watch = false, camera = channel.kind === 'video'): void {
  const { id, title, kind, user_limit, can_connect, can_stream, can_video, can_vad, voice: active_call = null } = channel;
  const before = running.group as GroupCall | null;
  if (before?.chatId === -id) return before.restore();
  if (can_connect === false) return void toast('У вас нет доступа к этому голосовому каналу');
  // The channel is full: the user would have to leave their present call for nothing.
  if (user_limit && active_call && active_call.count >= user_limit) return void toast('В этом канале уже нет места');
  const films = kind === 'video';
  const { role, voice_sounds } = server;
  const place = { id: -id, title: `${films ? '📹' : '🔊'} ${title} · ${server.title}`, role, voice_sounds };
  void joinGroupCall(
    { ...place, can_stream, can_video, can_vad, active_call },
    camera,
    films ? 'call' : 'room',
    before && before.chatId < 0 ? before : null,
  );
  const shows = films || watch || active_call?.participants.some(({ screen }) => screen);
  if (!shows && running.group !== before) running.group?.minimize();
}

/** A moderator has moved the user to another channel. */
export async function obeyMove({ chat_id, server_id, to }: ServerFrames['gcall:move']): Promise<void> {
  const call = running.group as GroupCall | null;
  if (call?.chatId !== chat_id) return;
  const server = await api.get(`/api/servers/${server_id}`, { as: answer }).catch(() => null);
  const channel = server?.channels.find(({ id }) => id === to);
  // The user may have left the call during the request.
  if (!server || !channel || running.group !== call) return;
  toast(`Вас переместили в ${quoted(channel.title)}`);
  const watches = !call.window?.minimized;
  // With a minimised call, the user is doing something else on the page, which stays open.
  if (watches) await openServer(server.chat, { autoOpen: false, stays: true });
  // The moderator can't switch on the user's camera: it is on only if it was on before.
  if (running.group !== call) return;
  joinVoice(server.chat, channel, watches, call.devices.cameraOn);
  if (!watches) running.group?.minimize();
}

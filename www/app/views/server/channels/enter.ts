import type { ServerChannel } from '#common/records/server';
import { messages } from '#core/answers';
import { api } from '#core/api';
import { showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { stillWanted } from '#kit/pages';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { joinVoice, openChat } from '#screens';
import { isOfAge, keepAge, keepLastChannel, lastChannel } from '../memory';
import type { ServerView } from '../page/view';
import { isVoice, kindOf } from './grouping';

async function askAge({ id, nsfw }: ServerChannel): Promise<boolean> {
  if (!nsfw || isOfAge(id)) return true;
  const text = 'В этом канале может быть контент для взрослых. Вам уже исполнилось 18 лет?';
  if (!(await confirmDlg('Канал 18+', text, 'Мне есть 18'))) return false;
  keepAge(id);
  return true;
}

const ICONS = { announce: '📢', voice: '🔊', video: '📹', text: '#' };

/** Opens the chat of a channel. Voice channels have one, too. */
export function readChannel(server: ServerView, channel: ServerChannel, jumpTo?: number): Promise<void> {
  const { chat } = server;
  server.active = channel.id;
  server.render();
  const icon = (!isVoice(channel) && channel.icon) || ICONS[kindOf(channel)];
  return openChat(chat.id, chat, { topic: { ...channel, icon }, jumpTo });
}

/** Opens the channel of a message, and scrolls to it. */
export async function openMessage(server: ServerView, id: number): Promise<void> {
  const wanted = stillWanted();
  const path = `/api/chats/${server.chat.id}/messages?around=${id}&limit=1`;
  try {
    const [[message]] = await Promise.all([api.get(path, { as: messages }), server.reload()]);
    if (!wanted()) return;
    const channel = message?.id === id && server.data?.channels.find((one) => one.id === (message.topic_id ?? 0));
    if (!channel) toast('Сообщение не найдено');
    else if (await askAge(channel)) await readChannel(server, channel, id);
  } catch (error) {
    showError(error);
  }
}

/** Opens a text channel or joins a voice channel. `auto`: the user hasn't tapped it. */
export async function openChannel(server: ServerView, channel: ServerChannel, auto = false): Promise<void> {
  if (!auto) haptic(8);
  if (!(await askAge(channel)) || server.signal.aborted) return;
  if (isVoice(channel)) return void (await joinVoice(server.chat, channel));
  keepLastChannel(server.chat.id, channel.id);
  server.hasPages = true;
  await readChannel(server, channel);
}

/** In a wide window, opens a channel beside the list, unless the user has gone elsewhere or hasn't accepted the rules. */
export function openFirst(server: ServerView): void {
  const { data, mayOpen, chat } = server;
  if (!data || data.rules_pending || !mayOpen) return;
  server.mayOpen = null;
  const written = data.channels.filter((channel) => !isVoice(channel));
  const last = lastChannel(chat.id);
  const first = written.find(({ id }) => id === last) ?? written.find(({ general }) => general) ?? written[0];
  if (first && mayOpen()) void openChannel(server, first, true);
}

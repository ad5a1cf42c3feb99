import type { Chat } from '#common/types';
import { api } from '../api';
import { state } from '../state';
import { wish } from '../wishes';
import { upsertChat } from './chats';
import { setInChat } from './setinchat';

export async function toggleSound({ id, muted }: Chat): Promise<void> {
  await setInChat(id, 'muted', !muted, () => api.post(`/api/chats/${id}/settings`, { muted: !muted }));
}

/** Whether a topic of a forum, or a channel of a server, is muted. The general topic has the id 0. */
export const isTopicMuted = ({ id, muted_topics }: Chat, topicId = 0): boolean =>
  !!(state.chats.get(id)?.muted_topics ?? muted_topics)?.includes(topicId);

/** Mutes one topic, or takes that back. Returns whether it is muted. */
export async function toggleTopicSound(chat: Chat, topicId = 0): Promise<boolean> {
  const { id } = chat;
  const muted = !isTopicMuted(chat, topicId);
  const path = `/api/chats/${id}/topics/${topicId}/mute`;
  const record = (now: boolean) => {
    const others = (state.chats.get(id)?.muted_topics ?? []).filter((other) => other !== topicId);
    upsertChat({ id, muted_topics: now ? [...others, topicId] : others });
  };
  record(muted);
  try {
    await wish(path, { from: !muted, to: muted, send: () => api.post(path, { muted }) });
  } catch (error) {
    record(!muted);
    throw error;
  }
  return muted;
}

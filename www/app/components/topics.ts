import type { Chat, Topic } from '#common/types';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { toggleTopicSound } from '#core/chats/muting';
import { all, checkMessage, number, record, text } from '#core/records';
import { inTurn, wish, wished } from '#core/wishes';
import { toast } from '#kit/toast';

export async function muteTopic(chat: Chat, topicId?: number): Promise<void> {
  toast((await toggleTopicSound(chat, topicId)) ? 'Звук темы отключён 🔕' : 'Звук темы включён');
}

const topic = record<Topic>(
  { id: number, title: text, icon: text, color: number, unread: number, last_read_id: number, last_message: checkMessage },
  ['id'],
);
export const checkTopics = all(topic);

/** Turns a group into a forum or server, or back. The whole conversation changes, so screens wait for the answer. */
export const setKind = ({ id }: Chat, kind: 'forum' | 'server', enabled: boolean): Promise<Chat> =>
  inTurn(`kind of chat ${id}`, async () => upsertChat(await api.post<Chat>(`/api/chats/${id}/${kind}`, { enabled })));

type Switch = 'closed' | 'pinned';

const switchOf = ({ id }: Topic, key: Switch): string => `${key} of topic ${id}`;

/** Whether a topic is closed or pinned, with changes that the service hasn't confirmed yet. */
export const isTopic = (topic: Topic, key: Switch): boolean => wished(switchOf(topic, key), !!topic[key]);

/**
 * Closes or pins a topic, or undoes that. Returns the new record, or undefined when nothing had to change or a later call has replaced this
 * one.
 */
export const setTopic = (topic: Topic, key: Switch, to: boolean): Promise<Topic | undefined> =>
  wish(switchOf(topic, key), { from: !!topic[key], to, send: () => api.patch<Topic>(`/api/topics/${topic.id}`, { [key]: to }) });

export const turnTopic = (topic: Topic, key: Switch): Promise<Topic | undefined> => setTopic(topic, key, !isTopic(topic, key));

/** Closes a topic for all but administrators, or opens it again. */
export async function closeTopic(topic: Topic): Promise<Topic | undefined> {
  const changed = await turnTopic(topic, 'closed');
  if (changed) toast(changed.closed ? 'Тема закрыта' : 'Тема открыта');
  return changed;
}

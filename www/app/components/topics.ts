import type { Chat, Topic } from '#common/types';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { toggleTopicSound } from '#core/chats/muting';
import { all, checkMessage, number, record, text } from '#core/records';
import { inTurn, wish, wished } from '#core/wishes';
import { toast } from '#kit/toast';

/** Turns the notices of a forum's topic off, or on again, and says so. */
export async function muteTopic(chat: Chat, topicId?: number): Promise<void> {
  toast((await toggleTopicSound(chat, topicId)) ? 'Звук темы отключён 🔕' : 'Звук темы включён');
}

const topic = record<Topic>(
  { id: number, title: text, icon: text, color: number, unread: number, last_read_id: number, last_message: checkMessage },
  ['id'],
);
/** The topics of a chat, in an answer. */
export const checkTopics = all(topic);

/**
 * Splits a group into topics, joins them again, or makes it a server. The whole conversation changes with it: screens wait
 * for the answer.
 */
export const setKind = ({ id }: Chat, kind: 'forum' | 'server', enabled: boolean): Promise<Chat> =>
  inTurn(`kind of chat ${id}`, async () => upsertChat(await api.post<Chat>(`/api/chats/${id}/${kind}`, { enabled })));

type Switch = 'closed' | 'pinned';

const switchOf = ({ id }: Topic, key: Switch): string => `${key} of topic ${id}`;

/** Whether a topic is closed or pinned, as the user wishes it. */
export const isTopic = (topic: Topic, key: Switch): boolean => wished(switchOf(topic, key), !!topic[key]);

/** Sets it. Answers the new record, or nothing when it stood so already or a later wish has overtaken this one. */
export const setTopic = (topic: Topic, key: Switch, to: boolean): Promise<Topic | undefined> =>
  wish(switchOf(topic, key), { from: !!topic[key], to, send: () => api.patch<Topic>(`/api/topics/${topic.id}`, { [key]: to }) });

export const turnTopic = (topic: Topic, key: Switch): Promise<Topic | undefined> => setTopic(topic, key, !isTopic(topic, key));

/** Lets only administrators write in a topic, or everybody again. */
export async function closeTopic(topic: Topic): Promise<Topic | undefined> {
  const changed = await turnTopic(topic, 'closed');
  if (changed) toast(changed.closed ? 'Тема закрыта' : 'Тема открыта');
  return changed;
}

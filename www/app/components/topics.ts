import { api } from '#core/api';
import { all, checkMessage, number, record, text } from '#core/records';
import { toggleTopicSound } from '#core/sound';
import type { Chat, Topic } from '#core/types';
import { wish, wished } from '#core/wishes';
import { toast } from '#kit/toast';

/** Turns the notices of a forum's topic off, or on again, and says so. */
export async function muteTopic(chat: Chat, topicId?: number): Promise<void> {
  toast((await toggleTopicSound(chat, topicId)) ? 'Звук темы отключён 🔕' : 'Звук темы включён');
}

const topic = record<Topic>({ id: number, title: text, icon: text, color: number, last_message: checkMessage }, ['id']);
/** The topics of a chat, in an answer. */
export const checkTopics = all(topic);

type Switch = 'closed' | 'pinned';

const switchOf = ({ id }: Topic, key: Switch): string => `${key} of topic ${id}`;

/** Whether a topic is closed or pinned, as the user wishes it. */
export const isTopic = (topic: Topic, key: Switch): boolean => wished(switchOf(topic, key), !!topic[key]);

/** Turns it over. Answers the new record, or nothing when a later tap has overtaken this one. */
export function turnTopic(topic: Topic, key: Switch): Promise<Topic | undefined> {
  const to = !isTopic(topic, key);
  return wish(switchOf(topic, key), { from: !!topic[key], to, send: () => api.patch<Topic>(`/api/topics/${topic.id}`, { [key]: to }) });
}

/** Lets only administrators write in a topic, or everybody again. */
export async function closeTopic(topic: Topic): Promise<Topic | undefined> {
  const changed = await turnTopic(topic, 'closed');
  if (changed) toast(changed.closed ? 'Тема закрыта' : 'Тема открыта');
  return changed;
}

import { api } from '#core/api';
import { toggleTopicSound } from '#core/sound';
import type { Chat, Topic } from '#core/types';
import { toast } from '#kit/toast';

/** Turns the notices of a forum's topic off, or on again, and says so. */
export async function muteTopic(chat: Chat, topicId?: number): Promise<void> {
  toast((await toggleTopicSound(chat, topicId)) ? 'Звук темы отключён 🔕' : 'Звук темы включён');
}

/** Lets only administrators write in a topic, or everybody again. */
export async function closeTopic({ id, closed }: Topic): Promise<Topic> {
  const topic = await api.patch<Topic>(`/api/topics/${id}`, { closed: !closed });
  toast(topic.closed ? 'Тема закрыта' : 'Тема открыта');
  return topic;
}

import type { Topic } from '#common/types';
import { checkTopics } from '#components/topics';
import { api } from '#core/api';
import { record } from '#core/records';
import { toast } from '#kit/toast';
import { renderComposer } from '../composer/composer';
import type { ChatView } from '../view';
import { renderHead, renderPinned } from './head';

const checkAnswer = record<{ topics: Topic[] }>({ topics: checkTopics }, ['topics']);

/** Completes a topic of which only the id is known. */
export const topicOf = (topic: Topic | number): Topic => {
  if (typeof topic === 'object') return { ...topic, id: Number(topic.id) || 0 };
  const id = Number(topic) || 0;
  return id ? { id, title: 'Тема', icon: null } : { id, title: 'Общее', icon: '#' };
};

/** Fetches the record of the open topic. If the user may no longer see the topic, its page closes. */
export async function fetchTopic(view: ChatView): Promise<void> {
  const current = view.beginTopic();
  const answer = await api.get(`/api/chats/${view.id}/topics`, { as: checkAnswer, signal: view.signal }).catch(() => null);
  if (!answer || view.signal.aborted || !current()) return;
  const topic = answer.topics.find(({ id }) => id === view.topicId);
  if (!topic) {
    toast(view.chat.server ? 'Канал недоступен' : 'Тема недоступна');
    return view.entry.close();
  }
  view.topic = topic;
  renderHead(view);
  renderPinned(view);
  renderComposer(view);
}

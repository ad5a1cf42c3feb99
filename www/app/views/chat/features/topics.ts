import { api } from '#core/api';
import { isTopicMuted, toggleTopicSound } from '#core/sound';
import { isMe } from '#core/state';
import type { Topic } from '#core/types';
import { toast } from '#kit/toast';
import { editTopic, isReady, openForum, openServer } from '#screens';
import { renderComposer } from '../composer/composer';
import type { Feature } from '../feature';
import { renderHead } from '../head/head';
import type { ChatView } from '../view';

async function toggleSound({ chat, topicId }: ChatView): Promise<void> {
  const muted = await toggleTopicSound(chat, topicId);
  toast(muted ? 'Звук темы отключён 🔕' : 'Звук темы включён');
}

/** The general topic belongs to nobody. */
const mayEdit = ({ topic, isAdmin }: ChatView): boolean => !!topic?.id && (isAdmin || isMe({ id: topic.created_by }));

function takeTopic(view: ChatView, topic: Topic): void {
  view.topic = topic;
  renderHead(view);
  renderComposer(view);
}

async function toggleClosed(view: ChatView): Promise<void> {
  const topic = await api.patch<Topic>(`/api/topics/${view.topicId}`, { closed: !view.topic?.closed });
  takeTopic(view, topic);
  toast(topic.closed ? 'Тема закрыта' : 'Тема открыта');
}

/** What can be done with the open topic of a forum. */
export const feature: Feature = {
  chatMenu: [
    {
      key: 'allTopics',
      icon: 'back',
      label: ({ chat }) => (chat.server ? 'Все каналы сервера' : 'Все темы'),
      when: ({ chat, topic }) => topic && isReady(chat.server ? openServer : openForum),
      run({ chat, entry }) {
        entry.close();
        return chat.server ? openServer(chat) : openForum(chat);
      },
    },
    {
      key: 'muteTopic',
      icon: 'bellOff',
      label: ({ chat, topicId }) => (isTopicMuted(chat, topicId) ? 'Включить звук темы' : 'Отключить звук темы'),
      when: ({ topic }) => topic,
      run: toggleSound,
    },
    {
      key: 'editTopic',
      icon: 'edit',
      label: 'Изменить тему',
      sub: () => 'Название, значок, цвет',
      when: (view) => isReady(editTopic) && mayEdit(view),
      async run(view) {
        const topic = await editTopic(view.chat, view.topic);
        if (topic) takeTopic(view, topic);
      },
    },
    {
      key: 'closeTopic',
      icon: 'lock',
      label: ({ topic }) => (topic?.closed ? 'Открыть тему' : 'Закрыть тему'),
      sub: ({ topic }) => (topic?.closed ? '' : 'Писать смогут только администраторы'),
      when: mayEdit,
      run: toggleClosed,
    },
  ],
};

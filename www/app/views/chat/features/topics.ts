/*
 * Adds the entries for a chat opened at a topic: going back to the list, muting, editing and
 * closing. Editing and closing both return the changed topic, which `takeTopic` puts into the view
 * and draws.
 */
import type { Topic } from '#common/types';
import { closeTopic, isTopic, muteTopic } from '#components/topics';
import { isTopicMuted } from '#core/chats/muting';
import { isMe } from '#core/state';
import { editTopic, openForum, openServer } from '#screens';
import { renderComposer } from '../composer/composer';
import type { Feature } from '../feature';
import { renderHead } from '../head/head';
import type { ChatView } from '../view';

/** The general topic (id 0) has no author and no record to edit. */
const mayEdit = ({ topic, isAdmin }: ChatView): boolean => !!topic?.id && (isAdmin || isMe({ id: topic.created_by }));

/**
 * The topic is set first, as both drawing functions get the view alone and could not learn of the
 * change otherwise.
 */
function takeTopic(view: ChatView, topic: Topic): void {
  view.topic = topic;
  renderHead(view);
  renderComposer(view);
}

export const feature: Feature = {
  chatMenu: [
    {
      key: 'allTopics',
      icon: 'back',
      label: ({ chat }) => (chat.server ? 'Все каналы сервера' : 'Все темы'),
      when: ({ topic }) => topic,
      run({ chat, entry }) {
        // Closes this conversation before the list opens, so the list doesn't end up above it.
        entry.close();
        return chat.server ? openServer(chat) : openForum(chat);
      },
    },
    {
      key: 'muteTopic',
      icon: 'bellOff',
      // Muting is looked up by chat and topic id, not in the topic itself.
      label: ({ chat, topicId }) => (isTopicMuted(chat, topicId) ? 'Включить звук темы' : 'Отключить звук темы'),
      when: ({ topic }) => topic,
      run: ({ chat, topicId }) => muteTopic(chat, topicId),
    },
    {
      key: 'editTopic',
      icon: 'edit',
      label: 'Изменить тему',
      sub: () => 'Название, значок, цвет',
      when: mayEdit,
      async run(view) {
        const topic = await editTopic(view.chat, view.topic);
        // No topic comes back if nothing was changed, and the view then stays as it is.
        if (topic) takeTopic(view, topic);
      },
    },
    {
      key: 'closeTopic',
      icon: 'lock',
      label: ({ topic }) => (topic && isTopic(topic, 'closed') ? 'Открыть тему' : 'Закрыть тему'),
      sub: ({ topic }) => (topic && isTopic(topic, 'closed') ? '' : 'Писать смогут только администраторы'),
      when: mayEdit,
      async run(view) {
        // The same call serves both labels, closing and opening again. `mayEdit` requires a topic
        // with a nonzero id, so `topic!` holds here.
        const topic = await closeTopic(view.topic!);
        if (topic) takeTopic(view, topic);
      },
    },
  ],
};

import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { type Action, changedWords, logOnServer } from '../chats/audit';
import { ChatRights } from '../chats/rights';
import type { ChatRow, TopicFields } from '../chats/tables';
import { tellAccess, tellTopics } from './records';

/** Stores the settings of a topic or channel. The general one, 0, is part of the chat's row. */
export function setTopic({ db }: Service, chat: ChatRow, id: number, changes: TopicFields): void {
  if (!id) db.change('chats', chat, { general: { ...db.get('chats', chat.id)?.general, ...changes } });
  else db.change('topics', db.get('topics', id) ?? refuse(404, chat.server ? 'Канал не найден' : 'Тема не найдена'), changes);
}

const WORDS = {
  title: 'название',
  about: 'описание',
  icon: 'значок',
  color: 'цвет',
  category: 'категория',
  closed: 'кто пишет',
  pinned: 'закрепление',
  slowmode: 'медленный режим',
  user_limit: 'лимит участников',
  nsfw: 'возраст 18+',
};

/** Changes a topic for a user: also writes the server's log and sends the new record to the chat. */
export function changeTopic(
  service: Service,
  { chat, id, by }: { chat: ChatRow; id: number; by: { id: number } },
  changes: TopicFields,
  action: Action = 'channel_update',
): void {
  const now = () => new ChatRights(service, service.db.get('chats', chat.id) ?? chat).topics.get(id) ?? { id };
  const before = now();
  setTopic(service, chat, id, changes);
  const { title } = now();
  const changed = changedWords<TopicFields>(before, changes, WORDS);
  if (changed.length || action !== 'channel_update')
    logOnServer(service, chat.id, action, by, { target: title, topic_id: id, details: { changed } });
  const { category = before.category ?? null } = changes;
  if ('overwrites' in changes || category !== (before.category ?? null)) tellAccess(service, chat.id);
  else tellTopics(service, chat.id);
}

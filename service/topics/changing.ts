import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { type Action, logOnServer } from '../chats/audit';
import { ChatRights } from '../chats/rights';
import type { ChatRow, TopicFields } from '../chats/tables';
import { tellTopics } from './records';

/** Keeps what was decided about a topic, or about a channel, as servers call it. The general one, 0, has no row of its own. */
export function setTopic({ db }: Service, chat: ChatRow, id: number, changes: TopicFields): void {
  if (!id) db.change('chats', chat, { general: { ...db.get('chats', chat.id)?.general, ...changes } });
  else db.change('topics', db.get('topics', id) ?? refuse(404, chat.server ? 'Канал не найден' : 'Тема не найдена'), changes);
}

/** Does the same as the deed of a person, which the server's log names and everybody in the chat sees. */
export function changeTopic(
  service: Service,
  { chat, id, by }: { chat: ChatRow; id: number; by: { id: number } },
  changes: TopicFields,
  action: Action = 'channel_update',
): void {
  setTopic(service, chat, id, changes);
  const { title } = new ChatRights(service, service.db.get('chats', chat.id) ?? chat).topics.get(id) ?? {};
  logOnServer(service, chat.id, action, by, { target: title });
  tellTopics(service, chat.id);
}

/*
 * Keeps the nicknames that members go by on a server. `nicks` answers the request that sets or
 * clears one, for oneself or for somebody else, then sends the new list to the chat. `nicksOf`
 * reads that list, here and for the chat records.
 */
import { LENGTHS } from '#common/limits';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { logOnServer } from '../chats/audit';
import { tellChat } from '../chats/members';
import { may, need, needAbove } from '../chats/rights';
import type { MemberRow } from '../chats/tables';
import { otherIn, roleChat } from './chat';
/** The nicknames on a server, by user id. */
export const nicksOf = ({ db }: Service, id: number): Record<number, string> =>
  Object.fromEntries(
    db.all<MemberRow>`SELECT * FROM members WHERE chat_id = ${id} AND nick IS NOT NULL`.map(({ user_id, nick }) => [
      user_id,
      nick as string,
    ]),
  );

export function nicks(service: Service): void {
  const { db, events, routes } = service;

  routes.on('POST /api/chats/:id/members/:user_id/nick', ({ me, id, user_id, body }) => {
    const { chat, member } = roleChat(service, id, me);
    if (!chat.server) refuse(400, 'Свои ники бывают на серверах');
    const other = otherIn(service, id, user_id);
    // Somebody else's nick takes `manage_nicks` and a place above that member. For one's own,
    // either `manage_nicks` or `change_nick` is enough.
    if (user_id !== me.id) {
      need(service, chat, member, 'manage_nicks', 'Чужие ники меняют администраторы');
      needAbove(service, chat, member, other);
    } else if (!may(service, chat, member, 'manage_nicks')) need(service, chat, member, 'change_nick', 'Менять ник на этом сервере нельзя');
    // An empty text becomes null, which takes the nick away; `nicksOf` then leaves the member out.
    const nick = check.text(body.nick, 'Ник', LENGTHS.nick) || null;
    if (nick) events.tell('saying', { chat, member, text: nick, isNew: false });
    db.change('members', other, { nick });
    if (user_id !== me.id) logOnServer(service, id, 'nick', me, { target_id: user_id, details: { nick } });
    // Read after the change, and once for all readers: each finds their own nick in it by user id.
    const all = nicksOf(service, id);
    tellChat(service, id, 'chat', (reader) => ({ id, nicks: all, my_nick: all[reader] ?? null }));
  });
}

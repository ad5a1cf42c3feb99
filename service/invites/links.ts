/*
 * Holds the rules for invitation links that the routes share: how a code is made, when a link
 * stops working, and who hears about requests. A link's state is worked out from its row at each
 * call, so nothing has to mark it as expired.
 */
import { asWork } from '../base/context';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { listeners } from '../chats/members';
import { ChatRights, may } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import type { InviteRow } from './tables';

/**
 * Leaves only letters and digits, so the code fits into an address without escaping.
 */
export const newCode = (): string => secret(12).replace(/[^a-z\d]/gi, 'x');
/**
 * A max_uses of 0 means no limit. With a limit of 3, the link is full once uses reaches 3.
 */
export const isFull = ({ max_uses, uses }: InviteRow): boolean => max_uses > 0 && uses >= max_uses;

/** Why a link doesn't work any more. Undefined if it does. */
export function whyOver(service: Service, invite: InviteRow): string | undefined {
  const { chat_id, by_id, expires_at } = invite;
  if (expires_at && expires_at <= Date.now()) return 'Срок этой ссылки вышел';
  if (isFull(invite)) return 'По этой ссылке уже пришли все, кого она пускает';
  // A link without a maker, like the primary one from mainOf, skips the check of rights.
  const chat = by_id && service.db.get('chats', chat_id);
  const mayInvite = !chat || may(service, chat, service.db.get('members', chat_id, by_id), 'invite_users');
  return mayInvite ? undefined : 'Эта ссылка больше не действует: кто её создал, уже не приглашает сюда';
}

/** A chat's primary link, made on first use. */
export const mainOf = ({ db }: Service, chat_id: number): InviteRow =>
  db.one<InviteRow>`SELECT * FROM invites WHERE chat_id = ${chat_id} AND main` ??
  asWork(() => db.add('invites', { code: newCode(), chat_id, main: true, name: '', uses: 0, max_uses: 0 }));

/** How many people ask to join. */
export const waiting = ({ db }: Service, chat_id: number): number =>
  db.number`SELECT count(*) FROM join_requests WHERE chat_id = ${chat_id}`;

/** Connected members who can approve new ones. */
export function keepers(service: Service, chat: ChatRow): number[] {
  // One object with the chat's rights serves all readers.
  const rights = new ChatRights(service, chat);
  return listeners(service, chat.id).filter((reader) => rights.of(service.db.get('members', chat.id, reader)).has('invite_users'));
}

export const tellWaiting = (service: Service, chat: ChatRow): void =>
  service.realtime.send(keepers(service, chat), 'chat', { id: chat.id, join_requests: waiting(service, chat.id) });

/*
 * Carries out bot calls about groups and channels. Changes become requests to the service's own
 * routes, asked as the bot, so it is bound by the same routes as people; only the deletion of a
 * banned member's messages is done here directly. Reading calls take their rows from the database,
 * after `chatFrom` has found the chat for this bot. Handlers that return nothing make `callBot`
 * answer true, and all of them run inside the transaction that it opens.
 */
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { adminRightsOf } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import { mayErase } from '../messages/access';
import { erase } from '../messages/deleting';
import type { MessageRow } from '../messages/tables';
import type { BotCall } from './call';
import { chatFrom, chatOf, personOf } from './records';
import { numberOf } from './values';

/** Methods for bots that manage groups and channels. */

const userFrom = ({ params }: BotCall): number => check.id(numberOf(params.user_id), 'user_id');

/** The path for requests about the chat in a call. */
const placeOf = ({ service, bot, params }: BotCall): string => `/api/chats/${chatFrom(service, bot, params.chat_id).chat.id}`;

/**
 * Makes a handler that passes on just what `fields` picks, so other parameters of the call don't
 * reach the route. `void` drops the route's answer.
 */
const change =
  (fields: (call: BotCall) => object) =>
  (call: BotCall): void =>
    void call.service.routes.ask(call.bot, `PATCH ${placeOf(call)}`, { ...fields(call) });

/**
 * Both answers use one route and differ only in `approve`.
 */
const answerRequest = (approve: boolean) => (call: BotCall) =>
  void call.service.routes.ask(call.bot, `POST ${placeOf(call)}/requests/${userFrom(call)}`, { approve });

const STATUS = { owner: 'creator', admin: 'administrator', member: 'member' } as const;

/** The record of a chat's member, as bots know it. */
function memberOf(service: Service, chat: ChatRow, userId: number): object {
  const { db } = service;
  const user = db.get('users', userId) ?? refuse(404, 'Пользователь не найден');
  const member = db.get('members', chat.id, userId);
  // No silence counts as one until 0, and a row whose time has passed doesn't count either.
  const silenced = (db.get('silences', chat.id, userId)?.until ?? 0) > Date.now();
  // Used only without a member row: a ban gives `kicked`, and any other known user is `left`, even
  // one who was never in the chat.
  const gone = db.get('bans', chat.id, userId) ? 'kicked' : 'left';
  // Membership is checked before the silence, so someone who left while silenced is `left`, not
  // `restricted`. For a present member, a silence hides the role in `status`.
  return {
    user: personOf(service, user),
    status: !member ? gone : silenced ? 'restricted' : STATUS[member.role],
    custom_title: member?.admin_title ?? undefined,
    // Only administrators have these fields.
    ...(member && member.role !== 'member' && { rights: adminRightsOf(service, chat, member) }),
  };
}

function ban(call: BotCall): void {
  const { service, bot, params } = call;
  const { db } = service;
  const { chat, member } = chatFrom(service, bot, params.chat_id);
  const userId = userFrom(call);
  service.routes.ask(bot, `POST /api/chats/${chat.id}/ban/${userId}`);
  // Only the boolean true deletes messages. Anything else leaves it at the ban.
  if (params.revoke_messages !== true) return;
  const written = db.all<MessageRow>`SELECT * FROM messages WHERE chat_id = ${chat.id} AND sender_id = ${userId}`;
  // Looks at all the messages before erasing the first, so a single one that may not be erased
  // refuses the whole call. An empty list passes.
  if (written.some((message) => !mayErase(service, chat, member, message)))
    refuse(403, 'Чужие сообщения удаляют администраторы с этим правом');
  erase(service, chat, written, { by: bot.id });
}

/** Silences a member for `minutes`, or until a time in seconds. Without either, for a year. */
function restrict(call: BotCall): void {
  const { minutes, until_date, permissions } = call.params;
  const allowed = (permissions as { can_send_messages?: boolean } | undefined)?.can_send_messages === true;
  // Rounds up to whole minutes: a date 90 seconds ahead gives 2. Without a date, it is 525,600,
  // the minutes of 365 days.
  const until = numberOf(until_date) ? Math.ceil((numberOf(until_date) * 1000 - Date.now()) / 60_000) : 365 * 24 * 60;
  // `minutes` wins over the date unless it rounds to 0, as 0.4 does. A date in the past gives a
  // negative number, which is raised to 1, so 0 is sent only if `can_send_messages` is true.
  const length = allowed ? 0 : Math.max(1, Math.round(numberOf(minutes)) || until);
  call.service.routes.ask(call.bot, `POST ${placeOf(call)}/mute/${userFrom(call)}`, { minutes: length });
}

export const chatMethods: Record<string, (call: BotCall) => unknown> = {
  getChat: ({ service, bot, params }) => {
    const { chat } = chatFrom(service, bot, params.chat_id);
    return { ...chatOf(service, chat, bot), description: chat.description };
  },
  getChatMember: (call) => memberOf(call.service, chatFrom(call.service, call.bot, call.params.chat_id).chat, userFrom(call)),
  getChatAdministrators: (call) => {
    const { chat } = chatFrom(call.service, call.bot, call.params.chat_id);
    // Roles are compared as text, where `owner` comes after `admin`, so the descending order puts
    // the owner first.
    const rows = call.service.db.all<MemberRow>`SELECT * FROM members WHERE chat_id = ${chat.id} AND role <> 'member' ORDER BY role DESC`;
    return rows.map(({ user_id }) => memberOf(call.service, chat, user_id));
  },
  setChatTitle: change(({ params }) => ({ title: params.title })),
  setChatDescription: change(({ params }) => ({ description: params.description })),
  setChatPhoto: change(({ params }) => ({ avatar: check.fields(params.photo, 'photo').url })),
  setChatTheme: (call) => void call.service.routes.ask(call.bot, `POST ${placeOf(call)}/theme`, { theme: call.params.theme }),
  banChatMember: ban,
  unbanChatMember: (call) => void call.service.routes.ask(call.bot, `DELETE ${placeOf(call)}/ban/${userFrom(call)}`),
  /** Removes a member, who can come back. */
  kickChatMember: (call) => void call.service.routes.ask(call.bot, `DELETE ${placeOf(call)}/members/${userFrom(call)}`),
  restrictChatMember: restrict,
  approveChatJoinRequest: answerRequest(true),
  declineChatJoinRequest: answerRequest(false),
};

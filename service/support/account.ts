/*
 * Defines the bot account that speaks for the staff, and posts text in its name to the private
 * chat it shares with a person.
 */
import type { Service } from '../base/service';
import type { Bot } from '../bots/bot';
import { privateChat } from '../chats/members';
import { post } from '../messages/posting';
import type { MessageRow } from '../messages/tables';
import { userByName } from '../people/names';
import type { UserRow } from '../people/tables';

/** The account that people write to for help. The staff answers in its name. */
export const SUPPORT: Bot = {
  name: 'Vantiro · Поддержка',
  username: 'vantiro_support',
  bio: 'Отвечаем на вопросы о Vantiro',
  verified: true,
};

/**
 * The cast assumes the account already has a row in `users`; callers read `id` from the result
 * without a check.
 */
export const supportOf = ({ db }: Service): UserRow => userByName(db, SUPPORT.username) as UserRow;

export function writeFromSupport(service: Service, userId: number, text: string): MessageRow {
  const { id: sender_id } = supportOf(service);
  return post(service, { chat_id: privateChat(service, sender_id, userId).id, sender_id, type: 'text', text });
}

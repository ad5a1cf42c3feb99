import type { InlineResult } from '#common/records/chat';
import type { MessageType, ServerFrames } from '#common/types';
import type { Service } from '../base/service';
import type { Draft } from '../messages/posting';
import type { MessageRow } from '../messages/tables';
import type { UserRow } from '../people/tables';

/** A message of a bot: its text, or all of it. */
export type Saying = string | Omit<Draft, 'chat_id' | 'sender_id'>;

/** A result of an inline bot, with the message that it becomes. */
export interface Found extends InlineResult {
  type: 'article' | MessageType;
  message: Saying;
}

export interface Press {
  /** The `callback_data` of the button. */
  data: string;
  message: MessageRow;
  user: UserRow;
}

/** One of the service's own bots. */
export interface Bot extends Pick<UserRow, 'name' | 'username' | 'avatar' | 'bio' | 'bot_commands' | 'verified'> {
  /** Answers a message in a private chat. */
  answer?: (service: Service, text: string, user: UserRow) => Saying;
  /** Answers a press on a button, and may edit the message. */
  press?: (service: Service, press: Press) => { answer?: ServerFrames['bot_answer']; edit?: Saying };
  /** Finds results for an inline query. */
  find?: (service: Service, words: string) => Found[];
  /** Shown in the text field while the query is empty. */
  placeholder?: string;
}

declare module '../base/service' {
  interface Area {
    bots?: Bot[];
  }
}

export const draftOf = (saying: Saying): Omit<Draft, 'chat_id' | 'sender_id'> =>
  typeof saying === 'string' ? { type: 'text', text: saying } : saying;

/** The code of one of the service's own bots. Undefined for other users. */
export const builtInBot = ({ areas }: Service, bot: UserRow | undefined): Bot | undefined =>
  bot?.is_bot ? areas.flatMap(({ bots = [] }) => bots).find(({ username }) => username === bot.username) : undefined;

import type { InlineResult } from '#common/records/chat';
import type { MessageType, ServerFrames } from '#common/types';
import type { Service } from '../base/service';
import type { Draft } from '../messages/posting';
import type { MessageRow } from '../messages/tables';
import type { UserRow } from '../people/tables';

/** What a bot says: words, or a whole message. */
export type Saying = string | Omit<Draft, 'chat_id' | 'sender_id'>;

/** Something that a bot has found, and the message that it becomes when somebody picks it. */
export interface Found extends InlineResult {
  type: 'article' | MessageType;
  message: Saying;
}

export interface Press {
  /** What the button carries. */
  data: string;
  message: MessageRow;
  user: UserRow;
}

/** A bot of the service's own. */
export interface Bot extends Pick<UserRow, 'name' | 'username' | 'avatar' | 'bio' | 'bot_commands' | 'verified'> {
  /** Answers whoever writes to it. */
  answer?: (service: Service, text: string, user: UserRow) => Saying;
  /** Answers whoever presses a button under one of its messages, and may change the message. */
  press?: (service: Service, press: Press) => { answer?: ServerFrames['bot_answer']; edit?: Saying };
  /** Answers in any conversation: what it finds for the words that follow its name there. */
  find?: (service: Service, words: string) => Found[];
  /** What one may ask it there. */
  placeholder?: string;
}

declare module '../base/service' {
  interface Area {
    bots?: Bot[];
  }
}

export const draftOf = (saying: Saying): Omit<Draft, 'chat_id' | 'sender_id'> =>
  typeof saying === 'string' ? { type: 'text', text: saying } : saying;

/** How a bot behaves, when it is one of the service's own. */
export const mindOf = ({ areas }: Service, bot: UserRow | undefined): Bot | undefined =>
  bot?.is_bot ? areas.flatMap(({ bots = [] }) => bots).find(({ username }) => username === bot.username) : undefined;

import type { Message, MessageType } from '#common/types';
import { state } from '../state';

/** What the service itself writes into secret chats. */
const OWN: MessageType[] = ['enc', 'system', 'call'];

export const isOwnWords = ({ type }: { type?: MessageType }): boolean => !!type && OWN.includes(type);

/** Whether a message of a secret chat isn't encrypted. People send none such, so the service must have made it up. */
export const isMadeUp = ({ type, chat_id, __enc: opened }: Partial<Message>): boolean =>
  !opened && state.chats.get(chat_id ?? 0)?.type === 'secret' && !isOwnWords({ type });

export const MADE_UP = '🔒 Сообщение не зашифровано';

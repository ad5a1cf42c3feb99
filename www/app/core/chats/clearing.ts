import { cclear, cdelMessages } from '../device/cache';
import { dropMessages, flights } from '../messages/loaded';
import { state } from '../state';
import { forgetChanged } from './cache';

/**
 * Forgets the copies of a chat's messages on this device. The loaded list goes along, and with it whatever would soon have
 * been written of it.
 */
export function clearChatCopy(chatId: number): Promise<void> {
  dropMessages(chatId);
  return cdelMessages(chatId);
}

/** Forgets all copies of chats and messages. Drafts, texts that wait to be sent, the sign-in and keys don't lie among them. */
export function clearCopies(): Promise<void> {
  for (const { chatId } of flights) dropMessages(chatId);
  for (const chatId of [...state.msgs.keys()]) dropMessages(chatId);
  forgetChanged();
  return cclear();
}

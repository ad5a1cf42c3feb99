import { cclear, cdelMessages } from '../device/cache';
import { dropMessages, flights } from '../messages/loaded';
import { state } from '../state';
import { forgetChanged } from './cache';

/** Forgets the copies of a chat's messages on this device. The loaded list goes, too, or it would soon be saved again. */
export function clearChatCopy(chatId: number): Promise<void> {
  dropMessages(chatId);
  return cdelMessages(chatId);
}

/** Forgets all copies of chats and messages. Drafts, unsent texts, the session and keys are kept elsewhere. */
export function clearCopies(): Promise<void> {
  for (const { chatId } of flights) dropMessages(chatId);
  for (const chatId of [...state.msgs.keys()]) dropMessages(chatId);
  forgetChanged();
  return cclear();
}

/** Whether the account has a code for chats, and how many chats it locks or hides. */
export interface ChatLockState {
  enabled: boolean;
  locked: number;
  hidden: number;
}

declare module '../types' {
  interface ServerFrames {
    /** `chat_id` is the chat that another device has just locked. */
    chatlock: { enabled: boolean; chat_id?: number };
  }
}

/** Whether the account has a code for chats, and how many it protects. */
export interface ChatLockState {
  enabled: boolean;
  locked: number;
  hidden: number;
}

declare module '../types' {
  interface ServerFrames {
    /** With the chat that some device has just protected. */
    chatlock: { enabled: boolean; chat_id?: number };
  }
}

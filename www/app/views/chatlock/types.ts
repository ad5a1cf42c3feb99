/** Whether the account has a code for chats, and how many it protects. */
export interface ChatLockState {
  enabled: boolean;
  locked: number;
  hidden: number;
}

declare module '#core/types' {
  interface ServerFrames {
    /** With the chat that some device has just protected. */
    chatlock: { enabled: boolean; chat_id?: number };
  }
}

declare module '#core/events' {
  interface Events {
    /** The user was away: what the code had opened is shut again. */
    'chatlock:shut': undefined;
  }
}

import type { User } from '#core/types';

declare module '#core/types' {
  interface ServerFrames {
    /** Somebody called the user by name in a group. */
    mention: { chat_id: number; message_id: number; from: User; text: string; title: string };
  }
}

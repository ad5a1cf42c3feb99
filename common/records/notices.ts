import type { User } from '../types';

declare module '../types' {
  interface ServerFrames {
    /** The user was mentioned in a group. */
    mention: { chat_id: number; message_id: number; from: User; text: string; title: string };
  }
}

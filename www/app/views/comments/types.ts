import type {} from '#core/types';

declare module '#core/types' {
  interface ServerFrames {
    comments: { chat_id: number; id: number; count: number };
  }
}

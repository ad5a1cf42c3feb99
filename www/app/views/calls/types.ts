import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The user begins to talk in the group call, or stops. */
    'gcall:selfspeak': { chat_id: number; on: boolean };
    /** What was tapped on the system's own screen of a call that nobody else here takes: "answer", or another word to decline. */
    'native:call': string;
  }
}

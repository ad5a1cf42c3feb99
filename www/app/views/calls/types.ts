import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** The user starts or stops speaking in a group call. */
    'gcall:selfspeak': { chat_id: number; on: boolean };
    /** A button on the phone's own call screen, for a call that isn't a private one: "answer", or another word to decline. */
    'native:call': string;
  }
}

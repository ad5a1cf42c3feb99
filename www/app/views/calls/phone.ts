import { maskOf } from '#core/messages/preview';
import { native } from '#core/platform';

interface Shown {
  title: string;
  speaker?: boolean;
}

/** The notice of a call that goes on. Behind the lock of the application it names nobody. */
const tell = (title: string): void => native('callStarted', maskOf({})?.title ?? title, true);

/** The calls that go on, by whoever has them, and those that ring. */
const going = new Map<object, Shown>();
let ringing: object | null = null;

/**
 * The notice, the ring and the loudspeaker of the phone. It has one of each, while a call of two and one of many may go
 * on together: each ends only its own.
 */
export const phone = {
  get rings(): boolean {
    return !!ringing;
  },

  ring(call: object, name: string, video: boolean): void {
    ringing = call;
    native('incomingCall', name, video);
  },

  start(call: object, title: string): void {
    if (ringing === call) ringing = null;
    going.set(call, { title });
    tell(title);
  },

  speak(call: object, speaker: boolean): void {
    const shown = going.get(call);
    if (shown) shown.speaker = speaker;
    native('setSpeaker', speaker);
  },

  /** It is over, or nobody took it. */
  end(call: object): void {
    const rang = ringing === call;
    if (rang) ringing = null;
    if (!going.delete(call) && !rang) return;
    native('callEnded');
    const other = [...going.values()].at(-1);
    if (other) tell(other.title);
    if (!rang || !other) native('setSpeaker', other?.speaker ?? false);
  },
};

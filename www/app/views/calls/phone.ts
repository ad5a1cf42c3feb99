import { maskOf } from '#core/messages/preview';
import { native } from '#core/platform';

interface Shown {
  title: string;
  speaker?: boolean;
}

/** The system notification of a running call. While the application is locked, it hides the name. */
const showNotice = (title: string): void => native('callStarted', maskOf({})?.title ?? title, true);

/** The running calls, by their `OneCall` or `GroupCall`. */
const going = new Map<object, Shown>();
let ringing: object | null = null;

/**
 * The phone's call notification, ringtone and loudspeaker. The phone has only one of each, but a private call and a
 * group call may run at once: ending one must not end the other's.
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
    showNotice(title);
  },

  speak(call: object, speaker: boolean): void {
    const shown = going.get(call);
    if (shown) shown.speaker = speaker;
    native('setSpeaker', speaker);
  },

  /** Also for a call that was never answered. */
  end(call: object): void {
    const rang = ringing === call;
    if (rang) ringing = null;
    if (!going.delete(call) && !rang) return;
    native('callEnded');
    const other = [...going.values()].at(-1);
    if (other) showNotice(other.title);
    if (!rang || !other) native('setSpeaker', other?.speaker ?? false);
  },
};

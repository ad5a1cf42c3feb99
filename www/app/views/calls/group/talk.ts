import { after } from '#core/async';
import { turnTo } from '#core/calls';
import { haptic } from '#kit/touch';
import { prefs } from '../voice/prefs';
import type { GroupCall } from './call';

/** Keeps the microphone from closing after the key was let go. */
let stay = (): void => {};

/** Has the user talk only while a key is held, where they or the channel want it so. `silent`: the end of that opens no microphone. */
export function applyPtt(call: GroupCall, silent = false): void {
  const ptt = prefs().ptt || call.rights.can_vad === false;
  if (call.viewer || ptt === call.ptt) return;
  // Whoever hears nobody has the microphone off, also once they hear again.
  Object.assign(call, { ptt, talking: false, silent: !ptt && (silent || call.deaf) });
  call.changed();
}

/** The key or the button goes down. */
export function talk(call: GroupCall): void {
  if (!call.ptt || call.away || call.deaf || call.noSpeak) return;
  stay();
  if (call.talking) return;
  call.talking = true;
  call.changed();
}

/** It is let go. The microphone stays open for a moment more, so that no word loses its end. */
export function hush(call: GroupCall): void {
  if (!call.talking) return;
  stay();
  const close = () => {
    call.talking = false;
    call.changed();
  };
  stay = after(Math.max(0, Number(prefs().ptt_delay)) || 0, close, call.signal);
}

/** The button that is held to talk, by a finger, a mouse or the keyboard. */
export function followTalkButton(call: GroupCall, el: HTMLElement): void {
  const { signal } = call;
  const buttonOf = ({ target }: Event) => (target as Element).closest<HTMLElement>('[data-act="talk"]');
  let by: string | number | undefined;
  const press = (event: PointerEvent | KeyboardEvent, how: string | number) => {
    event.preventDefault();
    if (by !== undefined || (event instanceof KeyboardEvent && event.repeat)) return;
    by = how;
    haptic(8);
    if (call.away) turnTo('group');
    talk(call);
  };
  const release = (how: string | number) => {
    if (how !== by) return;
    by = undefined;
    hush(call);
  };
  el.addEventListener('pointerdown', (event) => {
    const button = buttonOf(event);
    if (!button || event.button) return;
    button.setPointerCapture(event.pointerId);
    press(event, event.pointerId);
  });
  el.addEventListener('keydown', (event) => buttonOf(event) && [' ', 'Enter'].includes(event.key) && press(event, event.key));
  el.addEventListener('contextmenu', (event) => buttonOf(event) && event.preventDefault());
  // The button may be gone by then.
  for (const end of ['pointerup', 'pointercancel'] as const)
    addEventListener(end, ({ pointerId }) => release(pointerId), { capture: true, signal });
  addEventListener('keyup', ({ key }) => release(key), { capture: true, signal });
  onDistraction(() => by !== undefined && release(by), signal);
}

/** Whoever goes elsewhere with a key held isn't heard letting it go: another window has the keys then, or a gate over the application. */
export function onDistraction(run: () => void, signal: AbortSignal): void {
  addEventListener('blur', run, { signal });
  addEventListener('focusin', ({ target }) => (target as Element).closest('.gate') && run(), { signal });
}

import { after } from '#core/async';
import { turnTo } from '#core/calls';
import { haptic } from '#kit/touch';
import { prefs } from '../voice/prefs';
import type { GroupCall } from './call';

/** Cancels the delayed closing of the microphone. */
let stay = (): void => {};

/**
 * Switches push-to-talk on or off, by the user's settings and the channel's rules. `silent` keeps the microphone off
 * when push-to-talk ends.
 */
export function applyPtt(call: GroupCall, silent = false): void {
  const ptt = prefs().ptt || call.rights.can_vad === false;
  if (call.viewer || ptt === call.ptt) return;
  // Without the sound of the others, the microphone is off, and stays off when the sound comes back.
  Object.assign(call, { ptt, talking: false, silent: !ptt && (silent || call.deaf) });
  call.changed();
}

/** Opens the microphone while the push-to-talk key or button is held. */
export function talk(call: GroupCall): void {
  if (!call.ptt || call.away || call.deaf || call.noSpeak) return;
  stay();
  if (call.talking) return;
  call.talking = true;
  call.changed();
}

/** Closes the microphone after the key was released, with a short delay so that the last word isn't cut off. */
export function hush(call: GroupCall): void {
  if (!call.talking) return;
  stay();
  const close = () => {
    call.talking = false;
    call.changed();
  };
  stay = after(Math.max(0, Number(prefs().ptt_delay)) || 0, close, call.signal);
}

/** Adds the push-to-talk button, for fingers, mouse and keyboard. */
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
  // On `window`, since a redraw may have removed the button.
  for (const end of ['pointerup', 'pointercancel'] as const)
    addEventListener(end, ({ pointerId }) => release(pointerId), { capture: true, signal });
  addEventListener('keyup', ({ key }) => release(key), { capture: true, signal });
  onDistraction(() => by !== undefined && release(by), signal);
}

/** Runs when the page may miss the release of a held key: another window has the focus then, or the lock screen. */
export function onDistraction(run: () => void, signal: AbortSignal): void {
  addEventListener('blur', run, { signal });
  addEventListener('focusin', ({ target }) => (target as Element).closest('.gate') && run(), { signal });
}

import { native } from '#core/platform';
import { toast } from '#kit/toast';
import { comboOf, isPlain, mainKey } from '../voice/keys';
import { prefs } from '../voice/prefs';
import { recording } from '../voice/recordkey';
import type { GroupCall } from './call';
import { hush, onDistraction, talk } from './talk';

/** Passes the hotkeys to the desktop application, which also catches them in other windows. */
export function applyHotkeys(call: GroupCall): void {
  const { hk_global, hk_mute: mute, hk_deaf: deaf } = prefs();
  native('setHotkeys', JSON.stringify(hk_global && !call.viewer ? { mute, deaf } : {}));
}

function hotkey(call: GroupCall, name: 'mute' | 'deaf'): void {
  // During a private call the key is meant for that call, and not for this one on hold.
  if (call.away) return;
  if (name === 'mute' && call.ptt) toast('Включён режим рации');
  else void call.action(name);
}

/** Whether the released key is part of the held combination. */
const ends = (held: string, released: string): boolean => !!held && held.split('+').some((key) => released.endsWith(key));

/** Listens for the hotkeys before anything else on the page does. */
export function startKeys(call: GroupCall): void {
  const { signal } = call;
  /** The held push-to-talk combination. The settings may change while it is held. */
  let held = '';

  const press = (event: KeyboardEvent | MouseEvent) => {
    const combo = call.viewer || recording.stop ? '' : comboOf(event);
    if (!combo) return;
    const types = isPlain(combo) && !!(event.target as Element).closest?.('input, textarea, select, [contenteditable]');
    const repeated = event instanceof KeyboardEvent && event.repeat;
    const take = () => {
      event.preventDefault();
      event.stopPropagation();
    };
    const { hk_ptt, hk_mute, hk_deaf } = prefs();
    if (call.ptt && combo === hk_ptt) {
      if (types && /^([A-Z\d]|Space)$/.test(combo)) return;
      take();
      if (repeated) return;
      held = combo;
      talk(call);
    } else if (!repeated && !types && (combo === hk_mute || combo === hk_deaf)) {
      take();
      hotkey(call, combo === hk_mute ? 'mute' : 'deaf');
    }
  };
  const letGo = () => {
    held = '';
    hush(call);
  };
  const release = (event: KeyboardEvent | MouseEvent) => {
    if (!ends(held, mainKey(comboOf(event)))) return;
    // A side button of the mouse would go back to the previous page.
    event.preventDefault();
    letGo();
  };
  for (const down of ['keydown', 'mousedown'] as const) addEventListener(down, press, { capture: true, signal });
  for (const up of ['keyup', 'mouseup'] as const) addEventListener(up, release, { capture: true, signal });
  onDistraction(() => held && letGo(), signal);

  window.__vqHotkey = (name) => {
    if (!signal.aborted && (name === 'mute' || name === 'deaf')) hotkey(call, name);
  };
  signal.addEventListener('abort', () => native('setHotkeys', '{}'));
}

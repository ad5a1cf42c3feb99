import { comboOf } from './keys';
import { setPrefs } from './prefs';

export type Hotkey = 'hk_mute' | 'hk_deaf' | 'hk_ptt';

/** Gives up the hotkey that is being recorded. Meanwhile the keys of a call stand aside. */
export const recording: { stop: (() => void) | null } = { stop: null };

/** The next key, or combination, becomes this hotkey. `done`: it is over, whatever came of it. */
export function recordKey(name: Hotkey, done: () => void): void {
  recording.stop?.();
  const life = new AbortController();
  const options = { capture: true, signal: life.signal };
  const end = () => {
    life.abort();
    recording.stop = null;
    done();
  };
  const keep = (combo: string) => {
    setPrefs({ [name]: combo });
    end();
  };
  recording.stop = end;

  const take = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.key === 'Escape') return end();
    if (event.key === 'Backspace') return keep('');
    const combo = comboOf(event);
    // A modifier alone only begins a combination, except for the key that is held to talk.
    if (combo && (name === 'hk_ptt' || !/^(?:[LR](?:Ctrl|Alt|Shift)|Win)$/.test(combo))) keep(combo);
  };
  addEventListener('keydown', take, options);
  addEventListener(
    'mousedown',
    (event) => {
      const combo = name === 'hk_ptt' && comboOf(event);
      if (!combo) return;
      event.preventDefault();
      // The button at the side of a mouse would lead to the page before when it is let go.
      addEventListener('mouseup', (up) => up.preventDefault(), { capture: true, once: true });
      keep(combo);
    },
    options,
  );
}

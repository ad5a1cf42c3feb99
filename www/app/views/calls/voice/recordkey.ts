import { comboOf } from './keys';
import { setPrefs } from './prefs';

export type Hotkey = 'hk_mute' | 'hk_deaf' | 'hk_ptt';

/** `stop` cancels the recording of a hotkey. While it is set, the hotkeys of calls do nothing. */
export const recording: { stop: (() => void) | null } = { stop: null };

/** Sets a hotkey to the next pressed combination. `done` runs afterwards, also if it was cancelled. */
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
    // A modifier alone is only the beginning of a combination. Push-to-talk may use one by itself.
    if (combo && (name === 'hk_ptt' || !/^(?:[LR](?:Ctrl|Alt|Shift)|Win)$/.test(combo))) keep(combo);
  };
  addEventListener('keydown', take, options);
  addEventListener(
    'mousedown',
    (event) => {
      const combo = name === 'hk_ptt' && comboOf(event);
      if (!combo) return;
      event.preventDefault();
      // Releasing a side button of the mouse would go back to the previous page.
      addEventListener('mouseup', (up) => up.preventDefault(), { capture: true, once: true });
      keep(combo);
    },
    options,
  );
}

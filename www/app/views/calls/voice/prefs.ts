import { ignore } from '#core/async';
import { ls } from '#core/ls';

/** The call settings of this device. */
export interface VoicePrefs {
  /** Device ids; empty for the system's default. */
  mic: string;
  out: string;
  /** Noise suppression, echo cancellation and automatic gain. */
  ns: boolean;
  ec: boolean;
  agc: boolean;
  /** Whether joining, leaving and switching make a sound. */
  sounds: boolean;
  /** The volume of the others, in percent. */
  vol: number;
  /** Push-to-talk. */
  ptt: boolean;
  /** Hotkeys in the form of `comboOf`; empty for none. */
  hk_mute: string;
  hk_deaf: string;
  hk_ptt: string;
  /** How long the microphone stays open after the key was released, in ms. */
  ptt_delay: number;
  /** Whether hotkeys also work in other windows. Only the desktop application can do that. */
  hk_global: boolean;
}

const DEFAULTS: VoicePrefs = {
  mic: '',
  out: '',
  ns: true,
  ec: true,
  agc: true,
  sounds: true,
  vol: 100,
  ptt: false,
  hk_mute: 'Ctrl+Shift+M',
  hk_deaf: 'Ctrl+Shift+D',
  hk_ptt: '`',
  ptt_delay: 200,
  hk_global: true,
};

/** Read from storage each time, so that a change counts everywhere at once. */
export const prefs = (): VoicePrefs => ({ ...DEFAULTS, ...ls.get<Partial<VoicePrefs> | null>('voice_prefs') });

export const setPrefs = (changes: Partial<VoicePrefs>): void => ls.set('voice_prefs', { ...prefs(), ...changes });

/** The constraints for every microphone. `ideal` allows another device when the chosen one is gone. */
export function audioConstraints(): MediaTrackConstraints {
  const { mic, ec, ns, agc } = prefs();
  return { ...(mic && { deviceId: { ideal: mic } }), echoCancellation: ec, noiseSuppression: ns, autoGainControl: agc };
}

export const canChooseOutput = (): boolean => 'setSinkId' in HTMLMediaElement.prototype;

/** Plays an element on the chosen device, at the chosen volume. */
export function applySink(element: HTMLMediaElement | null | undefined): void {
  if (!element) return;
  const { out, vol } = prefs();
  // An empty `out` has to be set, too: it switches back to the system's default.
  if (canChooseOutput() && element.sinkId !== out) element.setSinkId(out).catch(ignore);
  const volume = Number(vol) / 100;
  if (Number.isFinite(volume)) element.volume = Math.min(1, Math.max(0, volume));
}

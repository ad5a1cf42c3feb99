import { ignore } from '#core/async';
import { ls } from '#core/ls';

/** How this device takes part in calls. */
export interface VoicePrefs {
  /** Ids of devices; empty for the system's own choice. */
  mic: string;
  out: string;
  /** Noise, echo, loudness: what the microphone's sound is freed from. */
  ns: boolean;
  ec: boolean;
  agc: boolean;
  /** Whether comings, goings and switches are heard. */
  sounds: boolean;
  /** How loud the others are, in percent. */
  vol: number;
  /** Talk while a key is held. */
  ptt: boolean;
  /** Keys as `comboOf` gives them; empty for none. */
  hk_mute: string;
  hk_deaf: string;
  hk_ptt: string;
  /** For how many ms the microphone stays open after the key. */
  ptt_delay: number;
  /** In the desktop program, the keys also work while another window has the focus. */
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

/** Read anew each time, so that a change counts everywhere at once. */
export const prefs = (): VoicePrefs => ({ ...DEFAULTS, ...ls.get<Partial<VoicePrefs> | null>('voice_prefs') });

export const setPrefs = (changes: Partial<VoicePrefs>): void => ls.set('voice_prefs', { ...prefs(), ...changes });

/** How every microphone is opened. A device that is no longer there gives way to another. */
export function audioConstraints(): MediaTrackConstraints {
  const { mic, ec, ns, agc } = prefs();
  return { ...(mic && { deviceId: { ideal: mic } }), echoCancellation: ec, noiseSuppression: ns, autoGainControl: agc };
}

export const canChooseOutput = (): boolean => 'setSinkId' in HTMLMediaElement.prototype;

/** Has a sound of others come out of the chosen device, as loud as chosen. */
export function applySink(element: HTMLMediaElement | null | undefined): void {
  if (!element) return;
  const { out, vol } = prefs();
  // Nothing chosen is the system's choice, also after another one.
  if (canChooseOutput() && element.sinkId !== out) element.setSinkId(out).catch(ignore);
  const volume = Number(vol) / 100;
  if (Number.isFinite(volume)) element.volume = Math.min(1, Math.max(0, volume));
}

import { ignore } from '#core/async';
import { prefs } from './prefs';

/** Frequency in Hz, length in seconds, and the frequency at the end of a glide. */
type Note = [pitch: number, length: number, to?: number];

type Tune = [wave: OscillatorType, peak: number, ...notes: Note[]];

const SOUNDS = {
  join: ['sine', 0.14, [523, 0.09], [784, 0.16]],
  leave: ['sine', 0.12, [659, 0.09], [392, 0.18]],
  selfjoin: ['triangle', 0.12, [392, 0.08], [523, 0.08], [784, 0.2]],
  mute: ['square', 0.05, [520, 0.07, 300]],
  unmute: ['square', 0.05, [300, 0.07, 560]],
  deaf: ['triangle', 0.1, [440, 0.08, 220], [220, 0.12]],
  undeaf: ['triangle', 0.1, [220, 0.08, 440], [660, 0.12]],
  disconnect: ['sine', 0.12, [523, 0.1], [392, 0.1], [262, 0.22]],
} satisfies Record<string, Tune>;

export type Sound = keyof typeof SOUNDS;

let graph: AudioContext | undefined;

/** The shared `AudioContext`. Browsers keep it suspended until the first tap on the page. */
export function soundGraph(): AudioContext {
  graph ??= new AudioContext();
  if (graph.state === 'suspended') graph.resume().catch(ignore);
  return graph;
}

/** Plays a sound of a call, unless the user has switched them off. */
export function sfx(name: Sound): void {
  if (!prefs().sounds) return;
  try {
    const context = soundGraph();
    const [wave, peak, ...notes] = SOUNDS[name] as Tune;
    let at = context.currentTime + 0.01;
    for (const [pitch, length, to] of notes) {
      const tone = new OscillatorNode(context, { type: wave, frequency: pitch });
      const level = new GainNode(context, { gain: 0.0001 });
      tone.frequency.setValueAtTime(pitch, at);
      if (to) tone.frequency.exponentialRampToValueAtTime(to, at + length);
      level.gain.setValueAtTime(0.0001, at);
      level.gain.exponentialRampToValueAtTime(peak, at + 0.015);
      level.gain.exponentialRampToValueAtTime(0.0001, at + length);
      tone.connect(level).connect(context.destination);
      tone.start(at);
      tone.stop(at + length + 0.02);
      at += length * 0.85;
    }
  } catch {}
}

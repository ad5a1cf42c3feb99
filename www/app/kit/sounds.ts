import { ignore } from '#core/async';
import { settings } from '#core/settings';
import { haptic } from './touch';

/** Frequency in Hz, start and length in seconds. */
type Note = [pitch: number, start: number, length: number];

export interface TonePreset {
  name?: string;
  /** "sine" by default. */
  w?: OscillatorType;
  /** The volume, 0.12 by default. */
  v?: number;
  /** Without notes, it is silence. */
  n: Note[];
  /** For ringtones: the time between two repetitions, in ms. */
  gap?: number;
}

export const MSG_SOUNDS: Record<string, TonePreset> = {
  classic: {
    name: 'Классика',
    v: 0.12,
    n: [
      [740, 0, 0.09],
      [1110, 0.07, 0.14],
    ],
  },
  drop: {
    name: 'Капля',
    v: 0.14,
    n: [
      [1400, 0, 0.05],
      [700, 0.03, 0.12],
    ],
  },
  pop: {
    name: 'Поп',
    w: 'triangle',
    v: 0.16,
    n: [
      [520, 0, 0.06],
      [880, 0.04, 0.07],
    ],
  },
  chime: {
    name: 'Колокольчик',
    v: 0.1,
    n: [
      [1047, 0, 0.25],
      [1319, 0.08, 0.3],
      [1568, 0.16, 0.35],
    ],
  },
  bubble: {
    name: 'Пузырёк',
    v: 0.13,
    n: [
      [300, 0, 0.05],
      [600, 0.04, 0.05],
      [900, 0.08, 0.08],
    ],
  },
  flame: {
    name: 'Vantiro',
    w: 'triangle',
    v: 0.12,
    n: [
      [659, 0, 0.08],
      [988, 0.07, 0.08],
      [1319, 0.14, 0.16],
    ],
  },
  none: { name: 'Без звука', n: [] },
};

export const RINGTONES: Record<string, TonePreset> = {
  classic: {
    name: 'Классика',
    w: 'triangle',
    v: 0.14,
    n: [
      [784, 0, 0.18],
      [988, 0.2, 0.18],
      [1175, 0.4, 0.3],
      [988, 0.8, 0.18],
      [1175, 1, 0.3],
    ],
    gap: 2600,
  },
  soft: {
    name: 'Мягкий',
    v: 0.14,
    n: [
      [523, 0, 0.4],
      [659, 0.45, 0.4],
      [784, 0.9, 0.6],
    ],
    gap: 2800,
  },
  retro: {
    name: 'Ретро',
    w: 'square',
    v: 0.05,
    n: [0, 0.15, 0.3, 0.45, 1, 1.15, 1.3, 1.45].map((start) => [880, start, 0.1]),
    gap: 2400,
  },
  marimba: {
    name: 'Маримба',
    v: 0.16,
    n: [
      [784, 0, 0.12],
      [1047, 0.15, 0.12],
      [1319, 0.3, 0.12],
      [1047, 0.45, 0.12],
      [1568, 0.6, 0.25],
    ],
    gap: 2200,
  },
  flame: {
    name: 'Vantiro',
    w: 'triangle',
    v: 0.14,
    n: [
      [659, 0, 0.15],
      [988, 0.18, 0.15],
      [1319, 0.36, 0.2],
      [1175, 0.6, 0.15],
      [1568, 0.8, 0.35],
    ],
    gap: 2500,
  },
  none: { name: 'Только вибрация', n: [] },
};

const SENT: TonePreset = {
  v: 0.1,
  n: [
    [880, 0, 0.07],
    [1320, 0.05, 0.09],
  ],
};
const RINGBACK: TonePreset = { v: 0.06, n: [[440, 0, 1.2]], gap: 3500 };
const RING_PULSE = [300, 200, 300];

let audio: AudioContext | null = null;

function playNotes(preset: TonePreset | undefined): void {
  if (!preset?.n.length) return;
  try {
    audio ??= new AudioContext();
    const context = audio;
    const asked = Date.now();
    const play = ([tune, late]: [AudioBuffer, boolean]) => {
      if (late) return;
      const source = new AudioBufferSourceNode(context, { buffer: tune });
      source.connect(context.destination);
      source.start();
    };
    // Before the first touch of the page, browsers hold sounds back. A late sound would only startle.
    const late = context.state !== 'running' && context.resume().then(() => Date.now() - asked > 500);
    Promise.all([tuneOf(preset, context.sampleRate), late]).then(play, ignore);
  } catch {}
}

/** Rendered tunes. Playing notes one by one would cost the browser more each time. */
const tunes = new Map<TonePreset, AudioBuffer>();

async function tuneOf(preset: TonePreset, sampleRate: number): Promise<AudioBuffer> {
  const known = tunes.get(preset);
  if (known) return known;
  const { n: notes, w = 'sine', v = 0.12 } = preset;
  const seconds = Math.max(...notes.map(([, start, length]) => start + length)) + 0.02;
  const context = new OfflineAudioContext(1, Math.ceil(seconds * sampleRate), sampleRate);
  for (const [pitch, start, length] of notes) {
    const tone = new OscillatorNode(context, { type: w, frequency: pitch });
    const level = new GainNode(context, { gain: 0 });
    level.gain.setValueAtTime(0, start);
    level.gain.linearRampToValueAtTime(v, start + 0.01);
    level.gain.exponentialRampToValueAtTime(0.001, start + length);
    tone.connect(level).connect(context.destination);
    tone.start(start);
    tone.stop(start + length + 0.02);
  }
  const tune = await context.startRendering();
  tunes.set(preset, tune);
  return tune;
}

const player = new Audio();
let played = 0;

/**
 * Plays the user's own sound file and stops the one before. The returned function stops it. `instead` runs if the browser can't play the
 * file: silence would hide a call.
 */
function playFile(address: string, instead: () => void, loop = false): () => void {
  // The sound of a message must not interrupt a ringing call.
  if (!loop && player.loop && !player.paused) return () => {};
  const mine = ++played;
  player.src = address;
  player.loop = loop;
  player.volume = 0.9;
  player.play().catch(({ name }: DOMException) => {
    if (name === 'NotSupportedError' && mine === played) instead();
  });
  return () => {
    // The same file may be playing again for something else.
    if (mine !== played) return;
    played++;
    player.pause();
  };
}

let beepedAt = 0;

/** The sound of a sent message, of one in the open chat, or of a notice. */
export function beep(kind: 'out' | 'in' | 'notify' = 'in'): void {
  if (!settings.sounds) return;
  if (kind === 'out') return playNotes(SENT);
  // Messages that come together make one sound.
  if (performance.now() - beepedAt < 150) return;
  beepedAt = performance.now();
  const key = (kind === 'notify' && settings.notifySound) || settings.msgSound || (kind === 'notify' ? 'chime' : 'classic');
  if (key === 'custom' && settings.msgCustom) playFile(settings.msgCustom, () => playNotes(MSG_SOUNDS.classic));
  else playNotes(MSG_SOUNDS[key] ?? MSG_SOUNDS.classic);
}

/** Rings until the returned function is called. */
export function ringtone(outgoing = false): () => void {
  let own = !outgoing && settings.ringSound === 'custom' && settings.sounds && settings.ringCustom;
  const preset = outgoing ? RINGBACK : (RINGTONES[settings.ringSound ?? 'classic'] ?? RINGTONES.classic);
  const useNotes = () => {
    own = undefined;
    playNotes(preset);
  };
  const stop = own ? playFile(own, useNotes, true) : () => {};
  const ring = () => {
    if (!own && settings.sounds) playNotes(preset);
    if (!outgoing) haptic(RING_PULSE);
  };
  ring();
  const timer = setInterval(ring, (!own && preset.gap) || 2600);
  return () => {
    clearInterval(timer);
    stop();
  };
}

/** Plays a sound to choose from, even with sounds off. */
export function previewSound(kind: 'call' | 'msg', key: string): void {
  if (key !== 'custom') return playNotes((kind === 'call' ? RINGTONES : MSG_SOUNDS)[key]);
  const own = kind === 'call' ? settings.ringCustom : settings.msgCustom;
  const instead = () => previewSound(kind, 'classic');
  if (own) setTimeout(playFile(own, instead), 4000);
}

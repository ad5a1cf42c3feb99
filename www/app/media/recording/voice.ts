import { ignore } from '#core/async';
import { type Recorded, Recorder } from './recorder';

const LEVELS = 48;
const SAMPLE_MS = 70;

export interface RecordedVoice extends Recorded {
  /** The volume over time: 48 levels, the loudest is 1. Empty when it wasn't measured. */
  waveform: number[];
}

/** The present volume from 0 to 1, as the root mean square. */
export function loudnessOf(analyser: AnalyserNode): number {
  const bytes = new Uint8Array(analyser.fftSize);
  analyser.getByteTimeDomainData(bytes);
  return Math.sqrt(bytes.reduce((sum, byte) => sum + ((byte - 128) / 128) ** 2, 0) / bytes.length);
}

/** Joins or repeats levels until there are `n`, relative to the loudest. */
export function normalize(levels: readonly number[], n: number): number[] {
  if (!levels.length) return [];
  const step = levels.length / n;
  const peaks = Array.from({ length: n }, (_, i) => {
    const from = Math.floor(i * step);
    return Math.max(...levels.slice(from, Math.max(Math.floor((i + 1) * step), from + 1)));
  });
  const top = Math.max(0.01, ...peaks);
  return peaks.map((peak) => Math.round(Math.max(0.08, peak / top) * 100) / 100);
}

export class VoiceRecorder extends Recorder {
  /** Null when the browser has no analyser. The recording goes on without it. */
  an: AnalyserNode | null = null;
  /** The volume so far, from 0 to 1. */
  readonly samples: number[] = [];
  private ctx: AudioContext | null = null;
  private sampler: ReturnType<typeof setInterval> | undefined;

  constructor() {
    super({
      devices: { audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true } },
      types: ['audio/webm;codecs=opus', 'audio/ogg;codecs=opus', 'audio/webm', 'audio/mp4'],
      bits: { audioBitsPerSecond: 48_000 },
      slice: 250,
      type: 'audio/webm',
    });
  }

  override async stop(): Promise<RecordedVoice | null> {
    const recorded = await super.stop();
    return recorded && { ...recorded, waveform: normalize(this.samples, LEVELS) };
  }

  override cleanup(): void {
    super.cleanup();
    clearInterval(this.sampler);
    this.ctx?.close().catch(ignore);
    this.ctx = null;
  }

  protected override listen(stream: MediaStream): void {
    try {
      this.ctx = new AudioContext();
      const an = this.ctx.createAnalyser();
      an.fftSize = 512;
      this.ctx.createMediaStreamSource(stream).connect(an);
      this.an = an;
      this.sampler = setInterval(() => this.rec?.state === 'recording' && this.samples.push(loudnessOf(an)), SAMPLE_MS);
    } catch {}
  }
}

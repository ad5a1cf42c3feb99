import { mediaBlobUrl, mediaUrl } from '#core/address';

interface SoundOptions {
  /** Seconds, for when the file itself doesn't tell. */
  length?: number;
  /** It plays, pauses, moves on or is at another place. */
  onChange?(): void;
  onEnd?(): void;
  /** The file doesn't come, or the browser refuses to play. */
  onFail?(refused: boolean): void;
}

/** The one that plays or played last: what speaks is playing alone. */
let current: { pause(): void } | null = null;

/** The other windows of the application in this browser. */
const windows = new BroadcastChannel('sound');
windows.onmessage = () => current?.pause();

/** Silences what plays, for a call or a video that begins. */
export function pauseSound(): void {
  current?.pause();
  windows.postMessage(null);
}

/** Silences what else plays. */
export function playAlone(speaker: { pause(): void }): void {
  if (current !== speaker) current?.pause();
  current = speaker;
  windows.postMessage(null);
}

/** A file that can be heard. It remembers where it was paused. */
export class Sound {
  private readonly audio: HTMLAudioElement;

  constructor(
    file: string | null | undefined,
    private readonly options: SoundOptions = {},
  ) {
    const source = mediaUrl(file);
    const audio = new Audio(source);
    this.audio = audio;
    const changed = () => options.onChange?.();
    for (const event of ['play', 'pause', 'timeupdate', 'seeked']) audio.addEventListener(event, changed);
    audio.addEventListener('ended', () => {
      audio.currentTime = 0;
      changed();
      options.onEnd?.();
    });
    const failed = () => options.onFail?.(false);
    const useCopy = () => {
      // A player refuses some addresses that can be fetched: it gets a copy.
      mediaBlobUrl(source).then((copy) => {
        const wanted = current === this && !audio.paused;
        audio.addEventListener('error', failed, { once: true });
        audio.src = copy;
        if (wanted) this.play(audio.playbackRate);
      }, failed);
    };
    audio.addEventListener('error', useCopy, { once: true });
  }

  get playing(): boolean {
    return !this.audio.paused;
  }

  /** Seconds from the start. */
  get time(): number {
    return this.audio.currentTime;
  }

  get length(): number {
    const { duration } = this.audio;
    // Of a recording that has no length of its own, some browsers count only what they have read so far.
    return Math.max(Number.isFinite(duration) ? duration : 0, this.options.length ?? 0);
  }

  /** From 0 to 1. */
  get progress(): number {
    return Math.min(1, this.time / (this.length || 1));
  }

  /** Plays on from where it was paused; any other sound falls silent. */
  play(rate = 1): void {
    playAlone(this);
    this.rate = rate;
    this.audio.play().catch((error: DOMException) => {
      // A pause while it loads is no failure, and a broken source reports itself.
      if (error.name === 'NotAllowedError') this.options.onFail?.(true);
    });
  }

  pause(): void {
    this.audio.pause();
  }

  /** Goes to a part of the whole, from 0 to 1. What is paused stays short of its end: there it would count as heard, and begin anew. */
  seek(part: number): void {
    const { duration } = this.audio;
    const end = this.playing ? this.length : (Number.isFinite(duration) ? duration : this.length) - 0.05;
    if (this.length) this.audio.currentTime = Math.max(0, Math.min(part * this.length, end));
  }

  set rate(rate: number) {
    this.audio.playbackRate = rate;
  }
}

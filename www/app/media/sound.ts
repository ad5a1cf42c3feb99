import { mediaBlobUrl, mediaUrl } from '#core/address';
import { bus } from '#core/bus';
import { $$ } from '#kit/html';

interface SoundOptions {
  /** In seconds, for files without a length of their own. */
  length?: number;
  /** Called when the sound starts or pauses, and when its time changes. */
  onChange?(): void;
  onEnd?(): void;
  /** Called when the file can't be loaded, or with true when the browser refuses to play. */
  onFail?(refused: boolean): void;
}

/** The sound that plays, or played last. Only one plays at a time. */
let current: { pause(): void } | null = null;

const windows = new BroadcastChannel('sound');
windows.onmessage = () => current?.pause();

/** The application is locked: whoever holds the device hears nobody speak. Music and calls go on. */
let isLocked = false;

function muteVideo(video: EventTarget | null): void {
  if (isLocked && video instanceof HTMLVideoElement && !video.srcObject && !video.closest('[data-above-gates]')) video.pause();
}
bus.on('applock:shut', () => {
  isLocked = true;
  if (current instanceof Sound) current.pause();
  for (const video of $$('video')) muteVideo(video);
});
bus.on('applock:opened', () => {
  isLocked = false;
});
document.addEventListener('play', ({ target }) => muteVideo(target), { capture: true });

/** Pauses all sounds, as for a call or a video. */
export function pauseSound(): void {
  current?.pause();
  windows.postMessage(null);
}

/** Pauses all other sounds. */
export function playAlone(speaker: { pause(): void }): void {
  if (current !== speaker) current?.pause();
  current = speaker;
  windows.postMessage(null);
}

/** A sound file. It remembers where it was paused. */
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
      // Audio elements refuse some addresses that can be fetched, so a copy is tried.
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
    // For recordings without a length, some browsers report only what they have read so far.
    return Math.max(Number.isFinite(duration) ? duration : 0, this.options.length ?? 0);
  }

  /** From 0 to 1. */
  get progress(): number {
    return Math.min(1, this.time / (this.length || 1));
  }

  /** Plays on from where it was paused, and pauses all other sounds. */
  play(rate = 1): void {
    // The next voice message begins by itself.
    if (isLocked) return;
    playAlone(this);
    this.rate = rate;
    this.audio.play().catch((error: DOMException) => {
      // `play` also rejects after a pause, and a broken source has its own event.
      if (error.name === 'NotAllowedError') this.options.onFail?.(true);
    });
  }

  pause(): void {
    this.audio.pause();
  }

  /** Goes to a part of the sound, from 0 to 1. A paused sound stops short of its end, where it would start again. */
  seek(part: number): void {
    const { duration } = this.audio;
    const end = this.playing ? this.length : (Number.isFinite(duration) ? duration : this.length) - 0.05;
    if (this.length) this.audio.currentTime = Math.max(0, Math.min(part * this.length, end));
  }

  set rate(rate: number) {
    this.audio.playbackRate = rate;
  }
}

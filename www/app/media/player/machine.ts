import { mediaUrl } from '#core/address';
import type { after } from '#core/async';
import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { playAlone } from '../sound';
import { Queue, shuffled } from './queue';
import type { PlayerTrack } from './track';

declare module '#core/events' {
  interface Events {
    'player:track': PlayerTrack;
    /** Anything but the time has changed: playing, loading, the queue or its modes. */
    'player:change': undefined;
    /** The time has changed. Sent a few times a second. */
    'player:time': undefined;
  }
}

/** The members of an audio element that the player uses. */
export type Sounding = Pick<
  HTMLAudioElement,
  'src' | 'currentTime' | 'duration' | 'paused' | 'ended' | 'play' | 'pause' | 'load' | 'removeAttribute' | 'addEventListener'
> & { fastSeek?(time: number): void };

export interface Surroundings {
  audio: Sounding;
  /** Never plays. It loads the next track in advance. */
  ahead: Pick<HTMLAudioElement, 'src' | 'load'>;
  clock: { now(): number; after: typeof after };
  /** Fetches a file when the audio element can't load its address. */
  copyOf(address: string): Promise<string>;
  online(): boolean;
  toast(text: string): void;
}

/** Loads more tracks for an endless queue, given those in it. */
export type More = (list: readonly PlayerTrack[]) => Promise<readonly PlayerTrack[]>;

/** The only music player of the application: a queue and one audio element. */
export class MusicPlayer {
  readonly queue = new Queue();
  readonly audio: Sounding;
  /** Repeats the current track. */
  repeat = false;
  /** Waits for data. */
  loading = false;

  private more: More | null = null;
  private asked: { more: More; answer: Promise<void> } | null = null;
  /** Aborts with the next track and with `stop`, so that late answers for an older track are ignored. */
  private turn = new AbortController();
  private copied = false;
  /** The time at which a track that can't be loaded broke off. */
  private brokenAt: number | null = null;
  private emittedAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly around: Surroundings) {
    const { audio } = around;
    this.audio = audio;
    const load = (loading: boolean) => () => {
      if (this.loading === loading || !this.current) return;
      this.loading = loading;
      bus.emit('player:change');
    };
    audio.addEventListener('waiting', load(true));
    audio.addEventListener('playing', load(false));
    audio.addEventListener('canplay', load(false));
    audio.addEventListener('loadedmetadata', () => {
      if (this.current && Number.isFinite(audio.duration) && audio.duration > 0) this.current.duration = audio.duration;
      this.emitTime();
    });
    audio.addEventListener('play', () => {
      playAlone(this);
      bus.emit('player:change');
    });
    audio.addEventListener('pause', () => bus.emit('player:change'));
    audio.addEventListener('timeupdate', () => {
      if (around.clock.now() - this.emittedAt >= 240) this.emitTime();
    });
    audio.addEventListener('ended', () => {
      if (this.repeat) this.restart();
      else void this.next();
    });
    audio.addEventListener('error', () => void this.recover());
  }

  get current(): PlayerTrack | undefined {
    return this.queue.current;
  }

  get playing(): boolean {
    return !!this.current && !this.audio.paused;
  }

  /** Whether the queue loads more tracks at its end. */
  get endless(): boolean {
    return !!this.more;
  }

  /** Seconds from the start. */
  get time(): number {
    return this.brokenAt ?? this.audio.currentTime;
  }

  /** The length in seconds, 0 when unknown. */
  get total(): number {
    const { duration } = this.audio;
    return Number.isFinite(duration) && duration > 0 ? duration : (this.current?.duration ?? 0);
  }

  /** From 0 to 1. */
  get progress(): number {
    return this.total && Math.min(1, this.time / this.total);
  }

  play(list: readonly PlayerTrack[], index = 0, more: More | null = null): void {
    this.queue.set(list, index);
    this.more = more;
    this.begin();
  }

  shuffle(list: readonly PlayerTrack[]): void {
    this.play(shuffled(list));
  }

  playAt(index: number): void {
    if (!this.queue.list[index]) return;
    this.queue.index = index;
    this.begin();
  }

  pause(): void {
    this.audio.pause();
  }

  resume(): void {
    if (!this.current) return;
    if (this.brokenAt !== null) return this.open(this.brokenAt);
    const { ended, currentTime } = this.audio;
    if (ended || (this.total && this.total - currentTime <= 0.3)) this.audio.currentTime = 0;
    this.start();
  }

  toggle(): void {
    if (this.playing) this.pause();
    else this.resume();
  }

  async next(): Promise<void> {
    const { more, queue } = this;
    if (more && queue.index >= queue.list.length - 3) {
      const { signal } = this.turn;
      const asked = this.extend(more);
      // If tracks remain, the music doesn't wait for the answer.
      if (!queue.next) await asked;
      // The user has chosen something else meanwhile.
      if (signal.aborted) return;
    }
    if (queue.next) return this.playAt(queue.index + 1);
    this.pause();
    this.moveTo(0);
    bus.emit('player:change');
  }

  /** Goes to the start of the track, or from there to the one before. */
  prev(): void {
    if (this.time > 3 || this.queue.index <= 0) this.restart();
    else this.playAt(this.queue.index - 1);
  }

  /** Goes to a part of the track, from 0 to 1. */
  seek(part: number): void {
    const time = part * this.total;
    if (!this.total) return;
    // For long jumps, a near place that is already loaded is good enough.
    if (this.audio.fastSeek && Math.abs(time - this.time) > 30 && this.brokenAt === null) {
      this.audio.fastSeek(time);
      this.emitTime();
    } else this.moveTo(time);
  }

  /** Goes to a time in seconds. */
  moveTo(time: number): void {
    if (this.brokenAt === null) this.audio.currentTime = time;
    else this.brokenAt = time;
    this.emitTime();
  }

  /** Shuffles the following tracks, or restores their order. Returns whether they are shuffled. */
  toggleShuffle(): boolean {
    if (this.queue.isShuffled) this.queue.restore();
    else this.queue.shuffle();
    this.fetchNext();
    bus.emit('player:change');
    return this.queue.isShuffled;
  }

  setRepeat(repeat: boolean): void {
    this.repeat = repeat;
    bus.emit('player:change');
  }

  stop(): void {
    this.turn.abort();
    this.pause();
    this.queue.set([], -1);
    this.more = null;
    this.loading = false;
    this.brokenAt = null;
    // Otherwise the browser would go on loading the file.
    this.audio.removeAttribute('src');
    this.audio.load();
    bus.emit('player:change');
  }

  /** Goes on with a track that broke off without a connection. */
  reconnect(): void {
    if (this.loading && this.brokenAt !== null) this.open(this.brokenAt);
  }

  private restart(): void {
    if (!this.current) return;
    this.moveTo(0);
    this.resume();
  }

  /** Plays the current track of the queue from its start. */
  private begin(): void {
    const { current } = this;
    if (!current) return;
    this.open();
    this.around.clock.after(2500, () => this.fetchNext(), this.turn.signal);
    bus.emit('player:track', current);
  }

  private open(at = 0): void {
    this.turn.abort();
    this.turn = new AbortController();
    this.copied = false;
    this.brokenAt = null;
    this.loading = true;
    this.load(mediaUrl(this.current?.url), at);
    this.start();
    bus.emit('player:change');
  }

  private load(source: string, at: number): void {
    this.audio.src = source;
    if (at) this.audio.currentTime = at;
  }

  private start(): void {
    const { signal } = this.turn;
    this.audio.play().catch((error: DOMException) => {
      // `play` also rejects when another track begins or the user pauses. `NotAllowedError` means that the browser wants a touch first.
      if (signal.aborted || error.name !== 'NotAllowedError') return;
      this.loading = false;
      bus.emit('player:change');
    });
  }

  private fetchNext(): void {
    const { ahead } = this.around;
    const source = mediaUrl(this.queue.next?.url);
    if (!source || ahead.src === source) return;
    ahead.src = source;
    ahead.load();
  }

  /** Loads more tracks. Calls before the answer share one request. */
  private extend(more: More): Promise<void> {
    if (this.asked?.more !== more) {
      const add = (tracks: readonly PlayerTrack[]) => {
        if (this.more === more) this.queue.add(tracks);
      };
      const answer = more(this.queue.list)
        .then(add, ignore)
        .then(() => {
          if (this.asked?.answer === answer) this.asked = null;
        });
      this.asked = { more, answer };
    }
    return this.asked.answer;
  }

  /** Called when the audio element can't load its source. Tries a fetched copy once. */
  private async recover(): Promise<void> {
    const { current, audio, around } = this;
    if (!current) return;
    const { signal } = this.turn;
    const at = audio.currentTime;
    if (!this.copied) {
      this.copied = true;
      const copy = await around.copyOf(mediaUrl(current.url)).catch(() => null);
      if (signal.aborted) return;
      if (copy) {
        const wanted = !audio.paused;
        this.load(copy, at);
        if (wanted) this.start();
        return;
      }
    }
    this.giveUp(at);
  }

  private giveUp(at: number): void {
    const { around, audio, queue } = this;
    const wanted = !audio.paused;
    this.brokenAt = at;
    // Without a connection, other tracks would fail as well: this one waits.
    this.loading = wanted && !around.online();
    audio.pause();
    bus.emit('player:change');
    if (this.loading) return around.toast('Нет соединения с сервером');
    // If the user has paused, the player doesn't go on to the next track.
    if (!wanted || !(queue.next || this.more)) return around.toast('Не удалось воспроизвести');
    around.toast('Не удалось загрузить трек — переключаю на следующий');
    around.clock.after(1200, () => void this.next(), this.turn.signal);
  }

  private emitTime(): void {
    this.emittedAt = this.around.clock.now();
    bus.emit('player:time');
  }
}

import { mediaUrl } from '#core/address';
import type { after } from '#core/async';
import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { playAlone } from '../sound';
import { Queue, shuffled } from './queue';
import type { PlayerTrack } from './track';

declare module '#core/events' {
  interface Events {
    /** The player has begun another track. */
    'player:track': PlayerTrack;
    /** It plays, pauses, waits, stops, or its queue is another one: all but the time. */
    'player:change': undefined;
    /** It is at another place of the track, told a few times a second. */
    'player:time': undefined;
  }
}

/** What the player uses of an audio element. */
export type Sounding = Pick<
  HTMLAudioElement,
  'src' | 'currentTime' | 'duration' | 'paused' | 'ended' | 'play' | 'pause' | 'load' | 'removeAttribute' | 'addEventListener'
> & { fastSeek?(time: number): void };

export interface Surroundings {
  audio: Sounding;
  /** Is never heard: it only fetches what comes next. */
  ahead: Pick<HTMLAudioElement, 'src' | 'load'>;
  clock: { now(): number; after: typeof after };
  /** Fetches a file in another way, for when the element can't. */
  copyOf(address: string): Promise<string>;
  online(): boolean;
  toast(text: string): void;
}

/** Brings more of a queue without an end, given what it holds. */
export type More = (list: readonly PlayerTrack[]) => Promise<readonly PlayerTrack[]>;

/** The one player of the application: a queue, and one audio element that many late answers would like to have. */
export class MusicPlayer {
  readonly queue = new Queue();
  readonly audio: Sounding;
  /** One track again and again. */
  repeat = false;
  /** The sound is on its way. */
  loading = false;

  private more: More | null = null;
  private asked: { more: More; answer: Promise<void> } | null = null;
  /** Ends with the next track and with `stop`: whatever an older one still waits for counts no more. */
  private turn = new AbortController();
  private copied = false;
  /** Where the track broke off, when it can't be had. */
  private brokenAt: number | null = null;
  private toldAt = Number.NEGATIVE_INFINITY;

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
      this.tellTime();
    });
    audio.addEventListener('play', () => {
      playAlone(this);
      bus.emit('player:change');
    });
    audio.addEventListener('pause', () => bus.emit('player:change'));
    audio.addEventListener('timeupdate', () => {
      if (around.clock.now() - this.toldAt >= 240) this.tellTime();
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

  /** Whether the queue goes on by itself, without an end. */
  get endless(): boolean {
    return !!this.more;
  }

  /** Seconds from the start. */
  get time(): number {
    return this.brokenAt ?? this.audio.currentTime;
  }

  /** Seconds of the whole, 0 when unknown. */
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
      // On a slow line the music doesn't stop for what is only needed later.
      if (!queue.next) await asked;
      // Something else was chosen while the answer was on its way.
      if (signal.aborted) return;
    }
    if (queue.next) return this.playAt(queue.index + 1);
    this.pause();
    this.moveTo(0);
    bus.emit('player:change');
  }

  /** Back to the start of the track, or from there to the one before. */
  prev(): void {
    if (this.time > 3 || this.queue.index <= 0) this.restart();
    else this.playAt(this.queue.index - 1);
  }

  /** Goes to a part of the whole, from 0 to 1. */
  seek(part: number): void {
    const time = part * this.total;
    if (!this.total) return;
    // For a long way, the nearest place that can be had at once is good enough.
    if (this.audio.fastSeek && Math.abs(time - this.time) > 30 && this.brokenAt === null) {
      this.audio.fastSeek(time);
      this.tellTime();
    } else this.moveTo(time);
  }

  /** Goes to a second of the track. */
  moveTo(time: number): void {
    if (this.brokenAt === null) this.audio.currentTime = time;
    else this.brokenAt = time;
    this.tellTime();
  }

  /** Shuffles what follows, or brings its order back. Tells whether it is shuffled now. */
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
    // Without this the browser goes on loading the file.
    this.audio.removeAttribute('src');
    this.audio.load();
    bus.emit('player:change');
  }

  /** There is a connection again: a track that broke off without one goes on. */
  reconnect(): void {
    if (this.loading && this.brokenAt !== null) this.open(this.brokenAt);
  }

  private restart(): void {
    if (!this.current) return;
    this.moveTo(0);
    this.resume();
  }

  /** Another track is the current one. */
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
      // A newer track or a pause is no failure, and a broken source reports itself. Without a touch, it waits for one.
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

  /** Several who ask for more at once wait for one answer. */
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

  /** The element can't load or go on with its source. Once, a copy that was fetched in another way takes its place. */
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
    // Without a connection the others would fail as well: this one waits.
    this.loading = wanted && !around.online();
    audio.pause();
    bus.emit('player:change');
    if (this.loading) return around.toast('Нет соединения с сервером');
    // After a pause the player doesn't go on to the next track by itself.
    if (!wanted || !(queue.next || this.more)) return around.toast('Не удалось воспроизвести');
    around.toast('Не удалось загрузить трек — переключаю на следующий');
    around.clock.after(1200, () => void this.next(), this.turn.signal);
  }

  private tellTime(): void {
    this.toldAt = this.around.clock.now();
    bus.emit('player:time');
  }
}

import './watch.css';
import type { ServerFrames, WatchState } from '#common/types';
import { NO_CONNECTION } from '#core/api';
import { after } from '#core/async';
import { socket } from '#core/net/socket';
import { inBackground } from '#core/platform';
import { isMe } from '#core/state';
import { toggleFullScreen } from '#kit/fullscreen';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { toast } from '#kit/toast';
import type { GroupCall } from '../group/call';
import { hushPage } from '../window';
import { playFile } from './file';
import { pick } from './pick';
import type { Listener, Player } from './player';
import { isVideoId, playSite } from './site';

/** How often the position is corrected, in ms. */
const CORRECTS = 4000;
/** For so many ms after a command, events of the player count as its result and not as the user's action. */
const OBEYS = 800;
/** Dragging the slider causes many events, and some players pause for a jump: only the state after so many ms is sent. */
const SETTLES = 200;
/** A message appears when loading takes longer than this, in ms. */
const SLOW = 700;
/** How long the user's action counts without the service's confirmation, in ms. */
const CONFIRMS = 3000;

/** A video that all participants watch at the same position. The service decides about the position. */
export class Stage {
  private player: Player | null = null;
  private life = new AbortController();
  private isReady = false;
  /** How far the service's clock is ahead, in ms. */
  private offset = 0;
  /** Until this time, events of the player count as results of the stage's commands. */
  private obeys = 0;
  /** The position of the last seek. A player may need long to get there. */
  private sent = Number.NaN;
  /** The user's action that the service hasn't confirmed yet. */
  private wish: Pick<WatchState, 'playing' | 'pos'> | null = null;
  private cancelReport = () => {};

  constructor(
    readonly call: GroupCall,
    private readonly window: HTMLElement,
  ) {
    const { signal } = call;
    call.hear('watch:state', (frame) => this.follow(frame));
    call.hear('gcall:joined', ({ chat_id, watch = null, now }) => this.follow({ chat_id, watch, now }));
    const clock = setInterval(() => call.watch?.playing && this.apply(), CORRECTS);
    // Phones pause videos in hidden pages.
    document.addEventListener('visibilitychange', () => this.apply(), { signal });
    signal.addEventListener('abort', () => {
      clearInterval(clock);
      this.clear();
    });
    let { away } = call;
    call.onChange(() => {
      if (away === call.away) return;
      away = call.away;
      this.apply();
    });
    call.actions.watch = () => call.viewer || pick(this);
  }

  private get el(): HTMLElement {
    return $('.watch-stage', this.window)!;
  }

  /** Starts a video for everybody. Returns whether the request could be sent. */
  start(kind: WatchState['kind'], src: string, title: string): boolean {
    return this.set({ kind, src, title });
  }

  stop(): void {
    this.set({ src: null });
  }

  private set(film: Pick<WatchState, 'kind' | 'src' | 'title'> | { src: null }): boolean {
    if (socket.connected) socket.send('watch:set', { chat_id: this.call.chatId, ...film });
    else toast(NO_CONNECTION);
    return socket.connected;
  }

  /** The common position right now, in s. */
  private expected({ playing, pos, at, rate = 1 }: WatchState): number {
    return playing ? pos + (Math.max(0, Date.now() + this.offset - at) / 1000) * rate : pos;
  }

  /** The same, limited to the video's length. */
  private target({ length }: Player, watch: WatchState): number {
    return Math.min(this.expected(watch), length || Number.POSITIVE_INFINITY);
  }

  private isOver({ length }: Player, watch: WatchState): boolean {
    return length > 0 && this.expected(watch) >= length;
  }

  /** Handles `watch:state`. */
  private follow({ watch, now, action, by }: ServerFrames['watch:state']): void {
    const { call, wish } = this;
    const before = call.watch;
    if (now) this.offset = now - Date.now();
    call.watch = watch;
    if (wish && by && isMe(by) && watch?.playing === wish.playing && Math.abs(watch.pos - wish.pos) < 0.01) this.wish = null;
    if (watch?.id !== before?.id) {
      this.clear();
      if (watch) this.show(watch);
      if (watch && action === 'start' && by) toast(`🎬 ${by.name} включил(а): ${watch.title || 'видео'}`);
      if (!watch && by) toast(`${by.name} остановил(а) совместный просмотр`);
      call.redraw();
    }
    this.apply();
  }

  /** Removes the player. Its late events are ignored. */
  private clear(): void {
    this.life.abort();
    this.life = new AbortController();
    Object.assign(this, { player: null, isReady: false, wish: null, sent: Number.NaN });
    this.el.hidden = true;
    this.el.replaceChildren();
    this.window.classList.remove('watching');
  }

  private show(watch: WatchState): void {
    const { el, call } = this;
    const { signal } = this.life;
    const title = watch.title ? `🎬 ${watch.title}` : 'Видео';
    const button = (name: string, mark: 'expand' | 'refresh' | 'close', label: string) =>
      html`<button class="icon-btn" data-watch="${name}" title="${label}" aria-label="${label}">${icon(mark)}</button>`;
    fill(
      el,
      html`
        <div class="watch-player"></div>
        <div class="watch-bar">
          <span class="grow name">${title}</span>
          ${button('whole', 'expand', 'На весь экран')}
          ${!call.viewer && [button('other', 'refresh', 'Другое видео'), button('stop', 'close', 'Остановить')]}
        </div>`,
    );
    const area = $('.watch-player', el)!;
    const slow = h(html`<span class="call-wait" role="status"><i class="spin"></i>Видео загружается…</span>`);
    let stopWaiting = () => {};
    const listener: Listener = {
      signal,
      ready: () => {
        this.isReady = true;
        this.apply();
      },
      acted: (moved) => this.handle(moved),
      waits: (waiting) => {
        stopWaiting();
        if (waiting) stopWaiting = after(SLOW, () => area.append(slow), signal);
        else slow.remove();
      },
      failed: (why) => fill(area, html`<p class="watch-note">${why}</p>`),
    };
    const player = this.open(watch, listener);
    if (player) area.append(player.el);
    this.player = player;
    const acts: Record<string, () => unknown> = {
      whole: () => toggleFullScreen(area, $('video', area)),
      other: () => pick(this),
      stop: () => this.stop(),
    };
    el.addEventListener('click', ({ target }) => acts[(target as Element).closest<HTMLElement>('[data-watch]')?.dataset.watch ?? '']?.(), {
      signal,
    });
    el.hidden = false;
    this.window.classList.add('watching');
    hushPage();
  }

  private open(watch: WatchState, listener: Listener): Player | null {
    const { kind, src, playing } = watch;
    if (kind === 'file') return playFile(src, listener);
    if (isVideoId(src)) return playSite(src, this.expected(watch), playing, listener);
    listener.failed('Это видео не удалось открыть');
    return null;
  }

  /** Brings the player to the common position. `gesture`: the user has just tapped, so the browser allows sound. */
  private apply(gesture = false): void {
    const { player, isReady, wish, call } = this;
    const { watch } = call;
    if (!player || !isReady || !watch || wish) return;
    const target = this.target(player, watch);
    if (Number.isFinite(target) && Math.abs(player.time - target) > player.slack) {
      this.order();
      this.sent = target;
      player.seek(target);
    }
    const plays = watch.playing && !call.away;
    if (!plays && player.playing) {
      this.order();
      player.pause();
    }
    // `play` would start a finished video from the beginning.
    if (plays && !player.playing && !this.isOver(player, watch)) {
      this.order();
      void this.begin(player, gesture);
    }
  }

  private order(): void {
    this.obeys = Date.now() + OBEYS;
  }

  private async begin(player: Player, gesture: boolean): Promise<void> {
    try {
      await player.play();
      $('.watch-tap', this.el)?.remove();
    } catch (error) {
      // Browsers allow sound only after a tap.
      if ((error as Error).name === 'NotAllowedError' && !gesture && player === this.player) this.askForTap();
    }
  }

  private askForTap(): void {
    if ($('.watch-tap', this.el)) return;
    const layer = h(html`<button class="watch-tap">${icon('play', 48)}Нажмите, чтобы смотреть вместе</button>`);
    layer.addEventListener('click', () => {
      layer.remove();
      this.apply(true);
    });
    $('.watch-player', this.el)?.append(layer);
  }

  /** Handles an event of the player. If no command explains it, it is an action of the user, which is sent to everybody. */
  private handle(moved = false): void {
    const { player, sent, wish, call } = this;
    const { watch, viewer, away } = call;
    if (!player || !watch || viewer || away) return;
    const asked = moved ? Math.abs(player.time - sent) < player.slack : player.playing === (wish ?? watch).playing;
    if (moved) this.sent = Number.NaN;
    if (asked) return;
    if (Date.now() < this.obeys) this.lookAgain(player, moved);
    else this.take(player, watch);
  }

  /** Right after a command, a quick tap of the user looks like its result. If the player still differs afterwards, the user has acted. */
  private lookAgain(player: Player, moved: boolean): void {
    const look = () => {
      const { watch, away } = this.call;
      if (Date.now() < this.obeys) return this.lookAgain(player, moved);
      if (!watch || this.wish || away) return;
      const target = this.target(player, watch);
      const differs = moved
        ? Math.abs(player.time - target) > player.slack
        : player.playing !== watch.playing && !this.isOver(player, watch);
      if (differs) this.take(player, watch);
    };
    after(this.obeys - Date.now(), look, this.life.signal);
  }

  private take(player: Player, watch: WatchState): void {
    this.wish = { playing: player.playing, pos: player.time };
    this.cancelReport();
    this.cancelReport = after(SETTLES, () => this.report(player, watch), this.life.signal);
  }

  private report(player: Player, { id }: WatchState): void {
    // The phone has paused the hidden page, not the user.
    if (inBackground()) return void (this.wish = null);
    const wish = { playing: player.playing, pos: player.time };
    this.wish = wish;
    socket.send('watch:ctl', { chat_id: this.call.chatId, id, ...wish });
    const giveUp = () => {
      if (this.wish !== wish) return;
      this.wish = null;
      this.apply();
    };
    after(CONFIRMS, giveUp, this.life.signal);
  }
}

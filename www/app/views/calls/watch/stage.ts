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

/** How often a player that has drifted is put right, in ms. */
const CORRECTS = 4000;
/** For how long what a player does is taken as the stage's own doing, in ms. */
const OBEYS = 800;
/** Dragging the slider is one jump, and a jump of a player that stops for it isn't a pause, in ms. */
const SETTLES = 200;
/** A film that stands still for longer says why, in ms. */
const SLOW = 700;
/** For how long the user's last word counts before the service has confirmed it, in ms. */
const CONFIRMS = 3000;

/** A video above the faces that everybody in the call watches at the same place. The service has the last word on where that is. */
export class Stage {
  private player: Player | null = null;
  private life = new AbortController();
  private isReady = false;
  /** How far the service's clock is ahead, in ms. */
  private offset = 0;
  /** Until this time, what the player does was asked for by the stage. */
  private obeys = 0;
  /** Where the stage has sent a player that may take long to get there. */
  private sent = Number.NaN;
  /** What the user has done in the player and the service hasn't confirmed. */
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
    // A phone stops what nobody sees.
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

  /** Has everybody watch a video. Answers whether the service could be told. */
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

  /** Where the video is for everybody now, in s. */
  private expected({ playing, pos, at, rate = 1 }: WatchState): number {
    return playing ? pos + (Math.max(0, Date.now() + this.offset - at) / 1000) * rate : pos;
  }

  /** The same, but no further than the video goes. */
  private target({ length }: Player, watch: WatchState): number {
    return Math.min(this.expected(watch), length || Number.POSITIVE_INFINITY);
  }

  private isOver({ length }: Player, watch: WatchState): boolean {
    return length > 0 && this.expected(watch) >= length;
  }

  /** Keeps to what the service says. */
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

  /** Takes the video away, and with it all that its player may still say. */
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
      acted: (moved) => this.hear(moved),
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

  /** Brings the player to where everybody is. `gesture`: the user has just asked for it. */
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
    // A film that is over isn't started: it would begin anew.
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
      // The browser wants a tap before there is sound.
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

  /** The player does something. What it wasn't asked for is the user's wish, and everybody is told. */
  private hear(moved = false): void {
    const { player, sent, wish, call } = this;
    const { watch, viewer, away } = call;
    if (!player || !watch || viewer || away) return;
    const asked = moved ? Math.abs(player.time - sent) < player.slack : player.playing === (wish ?? watch).playing;
    if (moved) this.sent = Number.NaN;
    if (asked) return;
    if (Date.now() < this.obeys) this.lookAgain(player, moved);
    else this.take(player, watch);
  }

  /** While a player obeys, a quick tap of the user's looks like its own doing. What is left of it afterwards is the user's wish. */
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
    // What a phone does to a page that nobody sees isn't the user's wish.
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

/*
 * Draws the window of a group call and keeps it in step with the call. `openScreen` builds the
 * window, and `draw` then renders all of it anew at each change of the call or of the
 * application's lock, while a clock renews just the texts that contain the time. `showNews`
 * listens to the same changes and reports what is new in them. Everything hangs on the call's
 * `signal`: when it aborts, the clock stops and the window closes.
 */
import './group.css';
import { dur, pluralForm, quoted } from '#common/format';
import { fmt } from '#common/money';
import type { CallMode, User } from '#common/types';
import { card, face } from '#components/newscard';
import { bus } from '#core/bus';
import { maskOf } from '#core/messages/preview';
import { banner } from '#kit/banner';
import { toggleFullScreen } from '#kit/fullscreen';
import { $, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { toast } from '#kit/toast';
import { stayLit } from '../awake';
import { keepWhole } from '../film';
import { Stage } from '../watch/stage';
import { AWAY, CallWindow, controls } from '../window';
import { startActs } from './acts';
import type { GroupCall } from './call';
import { controlsOf } from './controls';
import { liveParts, startLive } from './live';
import { Tiles } from './tiles';

const ICONS: Record<CallMode, IconName> = { call: 'group', room: 'headphones', stream: 'live' };

/** The line below the title: number of people and duration. */
export function statusOf({ since, state, peers, mode, transport, away }: GroupCall): string {
  // The order matters: without a start there is no duration to show, and a call on hold shows that
  // instead of its numbers.
  if (!since) return 'Подключение…';
  if (away) return AWAY;
  // The service's count wins, since `peers` may not hold everybody. Otherwise the user is added to
  // the peers. For a stream the host is taken off again: a count of 1285 means 1284 viewers.
  const count = state?.count ?? peers.size + 1;
  const viewers = Math.max(0, count - 1);
  const people =
    mode === 'stream'
      ? `${fmt(viewers)} ${pluralForm(viewers, 'зритель', 'зрителя', 'зрителей')}`
      : `${fmt(count)} ${pluralForm(count, 'участник', 'участника', 'участников')}`;
  return [people, lasted(since), transport?.served && 'медиасервер'].filter(Boolean).join(' · ');
}

/**
 * A `since` of 0 means not started and stays 0; subtracting it from the clock would give the time
 * since 1970. A start 65,400 ms ago gives 65 s.
 */
const lasted = (since: number): string => dur(since && Math.floor((Date.now() - since) / 1000));

/**
 * The mark is shown both for the user's own recording and for that of any peer.
 */
const isRecorded = ({ recording, peers }: GroupCall): boolean => recording || [...peers.values()].some((peer) => peer.recording);

/** While the application is locked, the title of the chat is hidden. */
const titleOf = ({ title }: GroupCall): string => maskOf({})?.title ?? title;

const head = (call: GroupCall): Html => html`
  <header class="call-head">
    <button class="icon-btn" data-act="minimize" aria-label="Свернуть">${icon('minimize', 28)}</button>
    <div class="grow">
      <b>${call.mode === 'stream' && html`<span class="tag air">Эфир</span>`}<span class="name">${titleOf(call)}</span></b>
      <div class="call-state"><small>${statusOf(call)}</small>${isRecorded(call) && html`<small class="call-rec">● REC</small>`}</div>
    </div>
    ${!call.viewer && call.actions.more && html`<button class="icon-btn" data-act="more" aria-label="Ещё">${icon('moreH')}</button>`}
  </header>`;

/** Opens the window of a call. It closes with the call. */
export function openScreen(call: GroupCall): void {
  const { signal } = call;
  const shown = {
    cls: 'gcall',
    title: titleOf(call),
    act: (name: string) => call.action(name),
    // Getters, since the mode can change while the window is open. The title is a plain value and
    // is renewed by `rename` in `draw`.
    get icon() {
      return ICONS[call.mode];
    },
    get mode() {
      return call.mode;
    },
  };
  const window = new CallWindow(shown);
  const { el } = window;
  call.window = window;
  const tiles = new Tiles(call);

  const draw = () => {
    const { mode, viewer } = call;
    window.rename(titleOf(call));
    el.classList.toggle('live', mode === 'stream');
    el.classList.toggle('onlooker', viewer);
    redraw(
      el,
      html`${head(call)}
        <div class="call-split">
          <div class="call-body"><div class="watch-stage" data-keep="watch" hidden></div>${tiles.html()}</div>
          ${mode !== 'call' && liveParts(call)}
        </div>
        ${controls(controlsOf(call))}
        <div class="live-hearts" data-keep="hearts"></div>`,
    );
    tiles.play(el);
    // The display stays lit while any camera or screen is seen. The check of `signal` keeps a late
    // drawing from lighting it again after the call has ended.
    stayLit(call, !signal.aborted && (call.devices.cameraOn || [...call.peers.values()].some(({ video }) => video)));
  };
  // Writes into the head that `draw` has made, so it must not run before the first drawing.
  const tick = () => {
    $('.call-head small', el)!.textContent = statusOf(call);
    window.tick(lasted(call.since));
  };
  keepWhole(el, signal);
  startActs(call, el);
  startLive(call, el);
  new Stage(call, el);
  call.onChange(draw);
  for (const turn of ['applock:shut', 'applock:opened'] as const) bus.on(turn, draw, { signal });
  tick();
  const clock = setInterval(tick, 1000);
  signal.addEventListener('abort', () => {
    clearInterval(clock);
    stayLit(call, false);
    window.close();
  });
  // Listens on the window instead of each tile, so tiles that are added later work too. The tile
  // goes to full screen, not the bare video, and clicks outside `part` do nothing.
  const fill = (part: string) => (event: Event) => {
    const tile = (event.target as Element).closest(part)?.closest<HTMLElement>('.call-tile');
    if (tile) void toggleFullScreen(tile, $<HTMLVideoElement>('video', tile)!);
  };
  el.addEventListener('click', fill('[data-whole]'));
  el.addEventListener('dblclick', fill('.call-tile:not(.novideo) > .call-film'));
  showNews(call);
}

/** Shows a banner about something to watch, when the call is minimised. A tap opens the call. */
function invite({ window }: GroupCall, who: User, title: string, text: string): void {
  if (window?.minimized) banner(card(face(who), title, text), () => window.restore());
}

/**
 * Compares each state of the call with the one before, by user id. Whoever already records when
 * the window opens counts as new and is reported; whoever stops and starts again is reported
 * again.
 */
function showNews(call: GroupCall): void {
  let recorders = new Set<User['id']>();
  call.onChange(() => {
    const now = [...call.peers.values()].filter(({ recording }) => recording).map(({ user }) => user);
    for (const { id, name } of now) if (!recorders.has(id)) toast(`🔴 ${name} записывает звонок`, 4000);
    recorders = new Set(now.map(({ id }) => id));
  });
  let showing = new Set<User['id']>();
  call.onChange(() => {
    const now = new Set<User['id']>();
    for (const { user, screen, video } of call.peers.values()) {
      if (!screen || !video) continue;
      now.add(user.id);
      if (!showing.has(user.id)) invite(call, user, `🔴 ${user.name} в эфире`, 'Показывает экран · нажмите, чтобы смотреть');
    }
    // Remembered even when `invite` showed nothing because the window was open. So a screen the
    // user has already seen isn't announced after minimising.
    showing = now;
  });
  call.hear('watch:state', ({ action, by, watch }) => {
    if (action === 'start' && by)
      invite(call, by, '🎬 Смотрим вместе', `${by.name} включил(а) ${quoted(watch?.title || 'видео')} · нажмите, чтобы смотреть`);
  });
}

import { parseJson } from '#core/api';
import { after } from '#core/async';
import { h, html } from '#kit/html';
import type { Listener, Player } from './player';

/** The origin of the embedded player. */
const SITE = 'https://www.youtube-nocookie.com';
/** After so many ms without an answer, the site counts as unreachable. */
const SILENT = 12_000;
/** How often "listening" is sent until the player answers, in ms. */
const GREETS = 250;
/** The player's messages are slightly delayed: only a greater difference (s) counts as a jump. */
const JUMP = 2;

/** The player's states. Any other means that it hasn't started yet. */
const [OVER, PLAYS, PAUSED, LOADS] = [0, 1, 2, 3];

interface News {
  playerState?: number;
  currentTime?: number;
  duration?: number;
}

export const isVideoId = (id: string): boolean => /^[\w-]{6,20}$/.test(id);

/** Plays a YouTube video in an `<iframe>`. It is controlled with messages: the application must not load the site's script. */
export function playSite(id: string, from: number, plays: boolean, { signal, ready, acted, failed }: Listener): Player {
  const query = new URLSearchParams({
    enablejsapi: '1',
    autoplay: plays ? '1' : '0',
    playsinline: '1',
    rel: '0',
    modestbranding: '1',
    start: String(Math.floor(from)),
    origin: location.origin,
  });
  const el = h(html`
    <iframe src="${SITE}/embed/${id}?${query.toString()}" title="YouTube" allow="autoplay; encrypted-media; fullscreen; picture-in-picture"
      referrerpolicy="strict-origin-when-cross-origin"></iframe>`) as HTMLIFrameElement;
  const post = (message: object) => el.contentWindow?.postMessage(JSON.stringify({ ...message, id: 1, channel: 'widget' }), SITE);
  const order = (func: string, ...args: unknown[]) => post({ event: 'command', func, args });

  let state = plays ? LOADS : PAUSED;
  let length = 0;
  /** The last reported position, and when it was reported. */
  let [place, at] = [from, performance.now()];
  const player: Player = {
    el,
    slack: 2,
    get time() {
      return place + (state === PLAYS ? (performance.now() - at) / 1000 : 0);
    },
    get length() {
      return length;
    },
    get playing() {
      return state === PLAYS || state === LOADS;
    },
    seek: (to) => order('seekTo', to, true),
    play: () => order('playVideo'),
    pause: () => order('pauseVideo'),
  };

  let answered = false;
  const greet = setInterval(() => post({ event: 'listening' }), GREETS);
  const quiet = () => clearInterval(greet);
  signal.addEventListener('abort', quiet);
  const giveUp = () => {
    quiet();
    failed('YouTube недоступен в вашей сети — попробуйте видео-файл или прокси в настройках');
  };
  const cancel = after(SILENT, giveUp, signal);

  const receive = ({ source, origin, data }: MessageEvent) => {
    if (source !== el.contentWindow || origin !== SITE) return;
    const info = (parseJson(String(data)) as { info?: News | null } | null)?.info;
    const { playerState = -1, currentTime, duration } = typeof info === 'object' && info ? info : {};
    const { playing, time } = player;
    [place, at] = [currentTime ?? time, performance.now()];
    length = duration ?? length;
    if (playerState >= OVER && playerState <= LOADS) state = playerState;
    if (!answered) {
      answered = true;
      cancel();
      quiet();
      return ready();
    }
    if (player.playing !== playing && state !== OVER) acted();
    if (Math.abs(place - time) > JUMP) acted(true);
  };
  addEventListener('message', receive, { signal });
  return player;
}

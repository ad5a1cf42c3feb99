import { parseJson } from '#core/api';
import { after } from '#core/async';
import { h, html } from '#kit/html';
import type { Listener, Player } from './player';

/** Where the video site has its player. */
const SITE = 'https://www.youtube-nocookie.com';
/** For how long the site may be silent before it counts as out of reach, in ms. */
const SILENT = 12_000;
/** How often it is greeted until it answers, in ms. */
const GREETS = 250;
/** Its messages come a moment late. A greater difference is a jump, in s. */
const JUMP = 2;

/** The states of its player. Others mean that it has yet to begin. */
const [OVER, PLAYS, PAUSED, LOADS] = [0, 1, 2, 3];

interface News {
  playerState?: number;
  currentTime?: number;
  duration?: number;
}

export const isVideoId = (id: string): boolean => /^[\w-]{6,20}$/.test(id);

/** Plays a video of the video site. The page runs no script of others: the player sits in the site's frame and is driven by messages. */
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
  const tell = (message: object) => el.contentWindow?.postMessage(JSON.stringify({ ...message, id: 1, channel: 'widget' }), SITE);
  const order = (func: string, ...args: unknown[]) => tell({ event: 'command', func, args });

  let state = plays ? LOADS : PAUSED;
  let length = 0;
  /** Where it was, and when. */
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
  const greet = setInterval(() => tell({ event: 'listening' }), GREETS);
  const quiet = () => clearInterval(greet);
  signal.addEventListener('abort', quiet);
  const giveUp = () => {
    quiet();
    failed('YouTube недоступен в вашей сети — попробуйте видео-файл или прокси в настройках');
  };
  const cancel = after(SILENT, giveUp, signal);

  const hear = ({ source, origin, data }: MessageEvent) => {
    if (source !== el.contentWindow || origin !== SITE) return;
    const told = (parseJson(String(data)) as { info?: News | null } | null)?.info;
    const { playerState = -1, currentTime, duration } = typeof told === 'object' && told ? told : {};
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
  addEventListener('message', hear, { signal });
  return player;
}

import { keepMe } from '#core/account/me';
import { api } from '#core/api';
import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { lsPlain } from '#core/ls';
import { hasNative, native } from '#core/platform';
import { isMe, state } from '#core/state';
import { inTurn } from '#core/wishes';

/** What the desktop wrapper finds out about the game that runs, told to the service; and what others are told of the user. */

declare global {
  interface Window {
    /** The game that runs now, nothing when none does. */
    __vqGame?: (name?: string | null) => void;
  }
}

const KEY = 'vq_game_detect';
/** The service forgets a game of which it hears nothing for some minutes. */
const REMIND_MS = 120_000;

let game = '';
let timer: ReturnType<typeof setInterval> | undefined;

const tell = (name: string): void => void inTurn('game', () => api.post('/api/me/activity/auto', { name })).catch(ignore);

window.__vqGame = (name) => {
  const now = String(name ?? '');
  if (now === game) return;
  game = now;
  tell(game);
};

bus.on('ws:user:activity', ({ user_id, activity }) => {
  if (state.me && isMe({ id: user_id })) keepMe({ ...state.me, activity });
});

/** Has the wrapper look for games, or stop that. */
function gameDetect(on: boolean): void {
  native('setGameDetect', on);
  if (on || !game) return;
  game = '';
  tell(game);
}

export const detectsGames = (): boolean => lsPlain.get<unknown>(KEY) !== 0;

export function setDetectsGames(on: boolean): void {
  lsPlain.set(KEY, on ? 1 : 0);
  gameDetect(on);
}

/** Begins to tell what is played, if the user lets it. Nothing calls it yet, as no screen lets them decide (`activityeditor.ts`). */
export function initActivity(): void {
  if (!hasNative('setGameDetect')) return;
  gameDetect(detectsGames());
  clearInterval(timer);
  timer = setInterval(() => game && tell(game), REMIND_MS);
}

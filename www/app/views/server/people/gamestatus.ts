import { keepMe } from '#core/account/me';
import { api } from '#core/api';
import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { lsPlain } from '#core/ls';
import { hasNative, native } from '#core/platform';
import { isMe, state } from '#core/state';
import { inTurn } from '#core/wishes';

/** Reports the game that the user is playing, as the desktop application detects it. */

declare global {
  interface Window {
    /** The desktop application calls this with the running game, or without a name when it has ended. */
    __vqGame?: (name?: string | null) => void;
  }
}

const KEY = 'vq_game_detect';
/** The service forgets a game after some minutes without a report. */
const REMIND_MS = 120_000;

let game = '';
let timer: ReturnType<typeof setInterval> | undefined;

const report = (name: string): void => void inTurn('game', () => api.post('/api/me/activity/auto', { name })).catch(ignore);

window.__vqGame = (name) => {
  const now = String(name ?? '');
  if (now === game) return;
  game = now;
  report(game);
};

bus.on('ws:user:activity', ({ user_id, activity }) => {
  if (state.me && isMe({ id: user_id })) keepMe({ ...state.me, activity });
});

/** Switches the detection of games in the desktop application. */
function gameDetect(on: boolean): void {
  native('setGameDetect', on);
  if (on || !game) return;
  game = '';
  report(game);
}

export const detectsGames = (): boolean => lsPlain.get<unknown>(KEY) !== 0;

export function setDetectsGames(on: boolean): void {
  lsPlain.set(KEY, on ? 1 : 0);
  gameDetect(on);
}

/** Starts to report games, if the user allows it. Nothing calls this yet, as no screen has the switch (`activityeditor.ts`). */
export function initActivity(): void {
  if (!hasNative('setGameDetect')) return;
  gameDetect(detectsGames());
  clearInterval(timer);
  timer = setInterval(() => game && report(game), REMIND_MS);
}

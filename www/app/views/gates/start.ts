import { bus } from '#core/bus';
import { untilLoaded } from '#core/net/untilanswered';
import { state } from '#core/state';
import { showBotcheck } from './screens';

let online = false;

/** The stored profile may not have the service's newest questions, so this runs after every change. */
function look(): void {
  const { me } = state;
  if (!online || !(me?.mail_required || me?.earn_asked === false)) return;
  online = false;
  void untilLoaded(() => import('./checks')).then(({ afterBoot }) => afterBoot());
}

bus.on('start:online', () => {
  online = true;
  look();
});
bus.on('me:changed', look);
bus.on('botcheck', () => void showBotcheck());

import { bus } from '#core/bus';
import { untilLoaded } from '#core/net/untilanswered';
import { state } from '#core/state';
import { showBotcheck } from './screens';

let online = false;

/** The profile of the last visit may not know yet what the service wants of its user. */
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

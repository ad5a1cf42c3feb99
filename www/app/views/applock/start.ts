import { lockCfg } from '#core/account/applock';
import { bus } from '#core/bus';
import { showLock } from './watch';

const lockUp = () => void (lockCfg() && showLock());

// The code is required before anything of the user is drawn.
bus.on('start:user', lockUp);
addEventListener('storage', ({ key }) => key?.endsWith('applock_now') && lockUp());

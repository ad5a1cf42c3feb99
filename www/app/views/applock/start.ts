import { lockCfg } from '#core/account/applock';
import { bus } from '#core/bus';
import { showLock } from './watch';

const lockUp = () => void (lockCfg() && showLock());

// Whoever has set a code gives it before anything of theirs is drawn.
bus.on('start:user', lockUp);
addEventListener('storage', ({ key }) => key?.endsWith('applock_now') && lockUp());

import { bus } from '#core/bus';
import { goOnWith } from '#core/device/begunwork';

// The bar comes with the first track, and looks after itself then.
bus.on('player:track', () => void import('./bar').then(({ drawBar }) => drawBar()));

goOnWith('music', async () => (await import('./upload')).resumeTracks);

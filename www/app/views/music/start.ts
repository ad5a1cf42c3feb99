import { bus } from '#core/bus';
import { goOnWith } from '#core/device/begunwork';

// `bar.ts` loads with the first track and updates itself from then on.
bus.on('player:track', () => void import('./bar').then(({ drawBar }) => drawBar()));

goOnWith('music', async () => (await import('./upload')).resumeTracks);

import { bus } from '#core/bus';

// `bar.ts` loads with the first track and updates itself from then on.
bus.on('player:track', () => void import('./bar').then(({ drawBar }) => drawBar()));

import { bus } from '#core/bus';

// The bar comes with the first track, and looks after itself then.
bus.on('player:track', () => void import('./bar').then(({ drawBar }) => drawBar()));

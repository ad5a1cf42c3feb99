import { bus } from '#core/bus';

// Conversations paint a bought background from what the device keeps of the catalogue.
bus.on('start:online', () => void import('./catalogue').then(({ loadShop }) => loadShop()).catch(() => {}));

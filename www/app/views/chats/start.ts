import { bus } from '#core/bus';
import { registerTab } from '#kit/shell';

const load = () => import('./tab');

registerTab('chats', async (tab) => (await load()).drawTab(tab));
// The module waits until the first tab is on screen, so that it doesn't slow that down.
bus.on('start:online', () => void load());

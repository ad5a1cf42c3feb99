import { bus } from '#core/bus';
import { registerTab } from '#kit/shell';

const load = () => import('./tab');

registerTab('chats', async (tab) => (await load()).drawTab(tab));
// The list is wanted in a moment, or at the first search. It loads once the first tab stands there.
bus.on('start:online', () => void load());

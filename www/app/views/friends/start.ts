import { bus } from '#core/bus';
import { registerTab } from '#kit/shell';

const load = () => import('./tab');

registerTab('friends', async (tab) => (await load()).drawTab(tab));
bus.on('open:friends', () => void load().then(({ openPart }) => openPart('requests')));

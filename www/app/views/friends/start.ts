/*
 * Registers the friends tab, whose code is imported on demand or ahead of it.
 */
import { bus } from '#core/bus';
import { loadAhead, registerTab } from '#kit/shell';

const load = () => import('./tab');

registerTab('friends', async (tab) => (await load()).drawTab(tab));
loadAhead(load);
bus.on('open:friends', () => void load().then(({ openPart }) => openPart('requests')));

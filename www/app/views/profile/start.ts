/*
 * Registers the profile tab and answers `open:user`, with the page's code behind a dynamic import.
 */
import { bus } from '#core/bus';
import { loadAhead, registerTab } from '#kit/shell';
import { openUser } from './screens';

const load = () => import('./page');

registerTab('profile', async (tab) => (await load()).drawTab(tab));
loadAhead(load);
bus.on('open:user', (id) => void openUser(id));

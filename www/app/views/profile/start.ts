import { bus } from '#core/bus';
import { registerTab } from '#kit/shell';
import { openUser } from './screens';

registerTab('profile', async (tab) => (await import('./page')).drawTab(tab));
bus.on('open:user', (id) => void openUser(id));

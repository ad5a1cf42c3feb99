import { bus } from '#core/bus';
import { hasTab, registerTab, switchTab } from '#kit/shell';

const load = () => import('./tab');

registerTab('feed', async (tab) => (await load()).drawTab(tab));
// The feed is the tab that a start shows.
bus.on('start:user', () => void load());
// Somebody likes one of the user's posts, or has written under it.
bus.on('open:post', () => hasTab('profile') && switchTab('profile'));

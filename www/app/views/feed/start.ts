import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { untilLoaded } from '#core/net/untilanswered';
import { hasTab, registerTab, switchTab } from '#kit/shell';

const load = () => import('./tab');

registerTab('feed', async (tab) => (await load()).drawTab(tab));
// The feed is the first tab at the start.
bus.on('start:user', () => void load());
// Publishes posts that were interrupted by a lost connection or a reload.
bus.on('ws:open', () => {
  if (ls.keys('draft_post_away_').length) void untilLoaded(() => import('./away')).then(({ resumePosts }) => resumePosts());
});
// Opened from a notice about a like or comment on one of the user's posts.
bus.on('open:post', () => hasTab('profile') && switchTab('profile'));

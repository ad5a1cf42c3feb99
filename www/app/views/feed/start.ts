import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { untilLoaded } from '#core/net/untilanswered';
import { hasTab, registerTab, switchTab } from '#kit/shell';

const load = () => import('./tab');

registerTab('feed', async (tab) => (await load()).drawTab(tab));
// The feed is the tab that a start shows.
bus.on('start:user', () => void load());
// A post that has met no connection, or the end of its page, goes on.
bus.on('ws:open', () => {
  if (ls.keys('draft_post_away_').length) void untilLoaded(() => import('./away')).then(({ resumePosts }) => resumePosts());
});
// Somebody likes one of the user's posts, or has written under it.
bus.on('open:post', () => hasTab('profile') && switchTab('profile'));

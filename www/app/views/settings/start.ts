import { bus } from '#core/bus';
import { loadAhead, registerTab } from '#kit/shell';

/** Whether a newer release than this one is known: that may be told before anybody opens the tab. */
export let outdated = false;
bus.on('update:available', () => {
  outdated = true;
});

const load = () => import('./tab');

registerTab('settings', async (tab) => (await load()).drawTab(tab));
loadAhead(load);

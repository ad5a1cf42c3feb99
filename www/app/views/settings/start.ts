import { bus } from '#core/bus';
import { loadAhead, registerTab } from '#kit/shell';

/** Whether a newer release is available. The event may come before the tab is opened. */
export let outdated = false;
bus.on('update:available', () => {
  outdated = true;
});

const load = () => import('./tab');

registerTab('settings', async (tab) => (await load()).drawTab(tab));
loadAhead(load);

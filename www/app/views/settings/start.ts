import { registerTab } from '#kit/shell';

registerTab('settings', async (tab) => (await import('./tab')).drawTab(tab));

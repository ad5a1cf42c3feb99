import { opens } from '#kit/opens';

/** How large things are, how much moves, and how much data that costs. */
export const a11yPage = opens(async () => (await import('./page')).a11yPage);

import { opens } from '#kit/opens';

/** Text size, animations and data saving. */
export const a11yPage = opens(async () => (await import('./page')).a11yPage);

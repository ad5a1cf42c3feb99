/** How large things are, how much moves, and how much data that costs. */
export const a11yPage = async (): Promise<void> => (await import('./page')).a11yPage();

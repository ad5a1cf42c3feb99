/** Where a person shows who they are, for the badge beside their name. */
export const openVerify = async (): Promise<void> => (await import('./page')).openVerify();

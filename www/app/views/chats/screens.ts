export const openPrivate = async (userId: number): Promise<void> => (await import('./private')).openPrivate(userId);

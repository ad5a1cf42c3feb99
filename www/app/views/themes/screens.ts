/** Themes for the whole application: the user's, those that come along and everybody's. */
export const openThemes = async (): Promise<void> => (await import('./page')).openThemes();

/** Shows a theme by its public name, and lets the user put it on. */
export const previewTheme = async (slug: string): Promise<void> => (await import('./preview')).previewTheme(slug);

/** Accent, gradient behind conversations and the shape of bubbles, each at once. */
export const themeBuilder = async (): Promise<void> => (await import('./builder')).themeBuilder();

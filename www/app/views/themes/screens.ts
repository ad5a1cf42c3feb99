import { opens } from '#kit/opens';

/** Themes for the whole application: the user's, those that come along and everybody's. */
export const openThemes = opens(async () => (await import('./page')).openThemes);

/** Shows a theme by its public name, and lets the user put it on. */
export const previewTheme = opens(async () => (await import('./preview')).previewTheme);

/** Accent, gradient behind conversations and the shape of bubbles, each at once. */
export const themeBuilder = opens(async () => (await import('./builder')).themeBuilder);

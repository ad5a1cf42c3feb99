import { opens } from '#kit/opens';

/** The page with all themes. */
export const openThemes = opens(async () => (await import('./page')).openThemes);

/** Shows a theme by its public name. */
export const previewTheme = opens(async () => (await import('./preview')).previewTheme);

/** The simple editor for an own look. */
export const themeBuilder = opens(async () => (await import('./builder')).themeBuilder);

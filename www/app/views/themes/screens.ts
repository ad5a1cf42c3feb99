import { notYet } from '#core/notyet';

export const openThemes = notYet<[onChange?: () => void]>('openThemes');

export const previewTheme = notYet<[slug: string]>('previewTheme');

/** A theme of one's own, colour by colour. */
export const themeBuilder = notYet<[]>('themeBuilder');

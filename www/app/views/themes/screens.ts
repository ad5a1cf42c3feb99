import { notYet } from '#core/notyet';

export const previewTheme = notYet<[slug: string]>('previewTheme');

import { opens } from '#kit/opens';

/** Searches for a tag, first in the chat in which it was tapped. */
export const openHashtag = opens(async () => (await import('./page')).openHashtag);

/** Suggests tags while the user types in a field, until the signal fires. */
export const attachHashtags = async (field: HTMLTextAreaElement, host: HTMLElement, signal: AbortSignal): Promise<void> =>
  (await import('./suggest')).attachHashtags(field, host, signal);

/** Shows matching tags in a search whose text is "#" or a tag. */
export const searchHashtags = async (box: HTMLElement, tag: string, signal: AbortSignal): Promise<void> =>
  (await import('./search')).searchHashtags(box, tag, signal);

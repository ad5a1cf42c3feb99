import { opens } from '#kit/opens';

/** Shows what carries a tag, beginning with the chat in which it was tapped. */
export const openHashtag = opens(async () => (await import('./page')).openHashtag);

/** Completes the tags that are typed in a field, until the signal fires. */
export const attachHashtags = async (field: HTMLTextAreaElement, host: HTMLElement, signal: AbortSignal): Promise<void> =>
  (await import('./suggest')).attachHashtags(field, host, signal);

/** Fills the box of a search whose words are a tag, or only its sign. */
export const searchHashtags = async (box: HTMLElement, tag: string, signal: AbortSignal): Promise<void> =>
  (await import('./search')).searchHashtags(box, tag, signal);

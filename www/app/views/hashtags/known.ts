import type { TagCount } from '#common/types';
import * as answers from '#core/answers-more';
import { api } from '#core/api';

const ask = (path: string): Promise<TagCount[]> => api.get(path, { as: answers.tags }).catch(() => []);

/** The most frequent tags in the user's chats. */
export const topHashtags = (): Promise<TagCount[]> => ask('/api/hashtags/top');

/** Known tags that begin with this text, without the tag itself. */
export const similarHashtags = async (tag: string): Promise<TagCount[]> =>
  (await ask(`/api/hashtags/suggest?q=${encodeURIComponent(tag)}`)).filter((one) => one.tag !== tag.toLowerCase());

const TAG = /(?:^|[\s(])#([\p{L}\p{N}_]{2,64})/gu;

/** The hashtags of a text in lower case. "#1" is a number, not a tag. */
export const tagsOf = (text = ''): Set<string> =>
  new Set([...text.matchAll(TAG)].map(([, tag]) => tag.toLowerCase()).filter((tag) => /\p{L}/u.test(tag)));

const TAG = /(?:^|[\s(])#([\p{L}\p{N}_]{2,64})/gu;

/** The tags of a text, in lower case. One without a letter is just a number. */
export const tagsOf = (text = ''): Set<string> =>
  new Set([...text.matchAll(TAG)].map(([, tag]) => tag.toLowerCase()).filter((tag) => /\p{L}/u.test(tag)));

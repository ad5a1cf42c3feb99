/** Records that client and service exchange. Both import them, so a change on one side must compile on the other. */
export * from './types/answers';
export * from './types/chats';
export * from './types/frames';
export * from './types/media';
export * from './types/messages';
export * from './types/money';
export * from './types/music';
export * from './types/people';
export * from './types/posts';
export * from './types/saved';
export * from './types/stickers';

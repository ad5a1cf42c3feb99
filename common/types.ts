/** The service's records, as they travel. The client and `service/` share them, so a field that changes on one side fails to compile on the other. */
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

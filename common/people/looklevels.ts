/** The levels from which votes let a chat or bot be dressed up for everybody. */
export const LOOK_LEVELS = { wallpaper: { chat: 5 }, frame: { chat: 4, bot: 3 } } as const;

/** The levels from which a chat or bot can have these looks. */
export const LOOK_LEVELS = { wallpaper: { chat: 5 }, frame: { chat: 4, bot: 3 } } as const;

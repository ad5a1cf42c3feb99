/** So long the protected chats stay open after their code. */
export const OPEN_FOR = 300_000;

let openedAt = 0;

export const isUnlocked = (): boolean => Date.now() - openedAt < OPEN_FOR;

/** Only whoever has just given the code, or proved who they are, may call this. */
export const setOpened = (at: number): void => {
  openedAt = at;
};

/** Shows the test for bots. */
export const showBotcheck = async (): Promise<void> => (await import('./botcheck')).showBotcheck();

/** Asks for a mail address and its code. Only somebody who changes an existing address can close the form. */
export const emailGate = async (options?: { closable?: boolean; onDone?: () => void }): Promise<void> => {
  await (await import('./mail')).emailGate(options);
  options?.onDone?.();
};

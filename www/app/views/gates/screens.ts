/** Has the user pick what the service names, when it doubts that a person is here. */
export const showBotcheck = async (): Promise<void> => (await import('./botcheck')).showBotcheck();

/** Asks for the e-mail address and its code. One who only wants to change theirs can close it. */
export const emailGate = async (options?: { closable?: boolean; onDone?: () => void }): Promise<void> => {
  await (await import('./mail')).emailGate(options);
  options?.onDone?.();
};

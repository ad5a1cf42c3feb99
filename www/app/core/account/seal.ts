/** Whether the application has a code and waits for it, or is out of its owner's sight: then its notices name nobody. */
export const seal = { on: false };

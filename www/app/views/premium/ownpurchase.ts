/** The news of one's own purchase comes by itself, before the answer to it or after. */
const ECHO = 5000;

let since = 0;

/** Called when the user pays, and again with the answer. */
export const notePurchase = (): void => {
  since = Date.now();
};

/** Whether a subscription that begins now is one that the user has just paid for. */
export const isOwnPurchase = (): boolean => Date.now() - since <= ECHO;

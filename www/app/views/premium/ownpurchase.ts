/** The frame about the user's own purchase comes within so many ms, before or after the answer. */
const ECHO = 5000;

let since = 0;

/** Called when the user pays, and again with the answer. */
export const notePurchase = (): void => {
  since = Date.now();
};

/** Whether the user has just bought the subscription here, and needs no notice about it. */
export const isOwnPurchase = (): boolean => Date.now() - since <= ECHO;

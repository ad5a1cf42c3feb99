/**
 * Reasons of refusals on which the client acts. They come as `code` in the answer; the text beside it is for people, and may
 * change.
 */
export type RefusalCode =
  /** Too many requests. The client waits until `retry_at` and tries again. */
  | 'too_fast'
  /** The balance is too low. */
  | 'short_of_money'
  /** The offer has changed since the buyer saw it. `now` may be the current message with the offer. */
  | 'offer_changed'
  /** A paid channel. */
  | 'subscribers_only'
  /** Somebody who has left the chat once can't join its giveaways. */
  | 'left_before'
  /** No votes are left. */
  | 'no_votes'
  /** The only free vote is given. Subscribers have more. */
  | 'more_votes_with_premium';

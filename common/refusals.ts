/**
 * Why the service refuses something, where a program acts on it. It comes as the answer's `code`; the words beside it are for
 * people, and may change.
 */
export type RefusalCode =
  /** Somebody causes too much at once. `retry_at` says when it goes on; clients wait by themselves. */
  | 'too_fast'
  /** There is too little money for it. */
  | 'short_of_money'
  /** It isn't offered any more as the buyer has seen it. `now` may be the message that offers it, as it is by now. */
  | 'offer_changed'
  /** The channel is only for those who pay for it. */
  | 'subscribers_only'
  /** Whoever has left the chat takes no part in its giveaways any more. */
  | 'left_before'
  /** All votes are given. */
  | 'no_votes'
  /** The one vote is given; subscribers have more. */
  | 'more_votes_with_premium';

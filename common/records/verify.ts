export interface VerificationState {
  /** Anything else means that there is no request. */
  status: 'approved' | 'pending' | 'rejected' | string;
  /** What to write by hand. */
  code: string;
  /** Why the last request was turned down. */
  reason?: string;
}

export interface VerificationState {
  /** Any other value means that there is no request. */
  status: 'approved' | 'pending' | 'rejected' | string;
  /** The code to write by hand. */
  code: string;
  /** Why the last request was rejected. */
  reason?: string;
}

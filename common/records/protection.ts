/** Whether a sign-in takes a second step, and how many codes are left on paper. */
export interface TwoFactorState {
  enabled: boolean;
  backup_left: number;
}

/** The key for an authenticator app, as an address for a QR code and as letters. */
export interface TwoFactorSetup {
  uri: string;
  secret: string;
}

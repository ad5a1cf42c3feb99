/** Whether two-factor authentication is on, and how many backup codes are left. */
export interface TwoFactorState {
  enabled: boolean;
  backup_left: number;
}

/** The secret for an authenticator app, as an address for a QR code and as letters. */
export interface TwoFactorSetup {
  uri: string;
  secret: string;
}

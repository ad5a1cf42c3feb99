/** A passkey of the account. */
export interface PasskeyInfo {
  id: string;
  name: string;
  created_at: number;
  last_used?: number;
  /** A password manager keeps it, so it works on other devices, too. */
  backed_up?: boolean;
}

/** Options for the browser's WebAuthn functions, with bytes as base64url. */
export interface PasskeyOptions {
  challenge_id: string;
  publicKey: Record<string, unknown> & { challenge: string };
}

/** The answer to all requests about passkeys. */
export interface Passkeys {
  list: PasskeyInfo[];
  rp_id?: string;
}

/** A key of a device that signs its owner in. */
export interface PasskeyInfo {
  id: string;
  name: string;
  created_at: number;
  last_used?: number;
  /** It is kept by a password manager and works on other devices too. */
  backed_up?: boolean;
}

/** What the device is asked for, as the service sends it: the bytes are texts in base64url. */
export interface PasskeyOptions {
  challenge_id: string;
  publicKey: Record<string, unknown> & { challenge: string };
}

/** The answer to whatever asks for the keys or changes them. */
export interface Passkeys {
  list: PasskeyInfo[];
  rp_id?: string;
}

import type { Me, SignInResult } from '../types';

/** A QR code with which a phone signs a computer in. */
export interface QrLoginTicket {
  code: string;
  /** Only this computer knows it, so nobody else can pick up the sign-in. */
  secret: string;
  /** The content of the QR code. */
  url: string;
  /** How long the code is valid, in ms. */
  ttl?: number;
}

/** The state of a code. */
export type QrLoginWait =
  { status: 'waiting' | 'expired' } | { status: 'scanned'; by?: Pick<Me, 'name'> } | ({ status: 'ok' } & SignInResult);

/** The computer that wants to sign in. */
export interface QrLoginDevice {
  device?: string;
  ip?: string;
  created_at: number;
}

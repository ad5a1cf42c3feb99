import type { Me, SignInResult } from '../types';

/** A code by which a phone signs a computer in. */
export interface QrLoginTicket {
  code: string;
  /** Known to this computer only: it proves that it is the one that asked. */
  secret: string;
  /** What the picture says. */
  url: string;
  /** How long the code lives, in ms. */
  ttl?: number;
}

/** What has become of a code. */
export type QrLoginWait =
  { status: 'waiting' | 'expired' } | { status: 'scanned'; by?: Pick<Me, 'name'> } | ({ status: 'ok' } & SignInResult);

/** The computer that wants to sign in. */
export interface QrLoginDevice {
  device?: string;
  ip?: string;
  created_at: number;
}

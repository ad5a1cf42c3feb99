import type { Me } from './people';

export interface UploadResult {
  url: string;
  name: string;
  size: number;
  mime: string;
}

export interface HealthInfo {
  ok: boolean;
  region?: string;
  region_name?: string;
  mirrors?: string[];
}

export interface SignInResult {
  token: string;
  user: Me;
}

/** A sign-in that wants a second factor first. */
export interface TwoFactor {
  need_2fa: true;
  ticket: string;
  email?: string | null;
  online?: boolean;
  totp?: boolean;
}

/** A sign-up whose address must be confirmed first. */
export interface EmailCode {
  need_email_code: true;
  ticket: string;
  email: string;
}

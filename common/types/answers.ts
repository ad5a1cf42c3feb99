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

/** A sign-in that needs a second factor. */
export interface TwoFactor {
  need_2fa: true;
  ticket: string;
  email?: string | null;
  online?: boolean;
  totp?: boolean;
}

/** A sign-up that needs the code from the mail. */
export interface EmailCode {
  need_email_code: true;
  ticket: string;
  email: string;
}

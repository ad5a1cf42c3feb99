import type {} from '../types';

interface Release {
  /** A path on this service or a whole address. */
  url: string;
  /** In bytes, 0 if unknown. */
  size?: number;
  changelog?: string;
  /** Older versions must be updated. */
  mandatory?: boolean;
  /** When it was published. */
  created_at?: number;
}

/** A release for Android, identified by its build number. */
export interface AppRelease extends Release {
  version_code: number;
  version_name: string;
}

/** A release for Windows. */
export interface DesktopRelease extends Release {
  /** As in "1.2.3". */
  version: string;
}

declare module '../types' {
  interface ServerFrames {
    app_update: AppRelease;
    desktop_update: unknown;
  }
}

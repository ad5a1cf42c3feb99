import type {} from '../types';

interface Release {
  /** Where the program lies: a path of the service or a whole address. */
  url: string;
  /** In bytes; 0 when nobody knows. */
  size?: number;
  changelog?: string;
  /** Older ones are not to be used any more. */
  mandatory?: boolean;
  /** When it was published. */
  created_at?: number;
}

/** A program for Android, told apart by the number of its build. */
export interface AppRelease extends Release {
  version_code: number;
  version_name: string;
}

/** A program for Windows. */
export interface DesktopRelease extends Release {
  /** Three numbers with dots between them. */
  version: string;
}

declare module '../types' {
  interface ServerFrames {
    app_update: AppRelease;
    desktop_update: unknown;
  }
}

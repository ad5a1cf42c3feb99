/** What came of somebody's invitations. */
export interface ReferralStats {
  invited: number;
  /** Those of them who talk to others. */
  active: number;
  /** Rubles. */
  earned: number;
  /** Rubles for each friend; 0 while nothing is offered. */
  reward: number;
  /** How many messages a friend has to write first. */
  need: number;
}

/** A device that is signed in. */
export interface DeviceSession {
  id: string | number;
  device: string;
  ip: string;
  last_active: number;
  /** The one that asks. */
  current: boolean;
}

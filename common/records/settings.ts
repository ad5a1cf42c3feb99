/** The results of somebody's invitations. */
export interface ReferralStats {
  invited: number;
  /** Invited people who write messages. */
  active: number;
  /** Rubles. */
  earned: number;
  /** Rubles for each friend, 0 while there is no reward. */
  reward: number;
  /** How many messages a friend has to write for it. */
  need: number;
}

/** A device that is signed in. */
export interface DeviceSession {
  id: string | number;
  device: string;
  ip: string;
  last_active: number;
  /** The device that has sent the request. */
  current: boolean;
}

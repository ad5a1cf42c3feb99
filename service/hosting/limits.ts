import type { Service } from '../base/service';

/** What the bots that run here may take, each of them. The staff decides it. */
export interface LimitsRow {
  id: 1;
  /** Whether any run at all. */
  enabled: boolean;
  /** How many run at once. */
  max: number;
  /** For a script with everything that it makes. */
  mem_mb: number;
  /** For the files of a project. */
  quota_mb: number;
  /** Requests into the web a minute. */
  fetch_min: number;
  /** The share of a processor. */
  cpu_pct: number;
}

declare module '../base/database' {
  interface Tables {
    hosting: LimitsRow;
  }
}

export const limitsOf = ({ db }: Service): LimitsRow => db.get('hosting', 1) as LimitsRow;

export const MB = 1 << 20;

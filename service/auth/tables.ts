import type { Step } from '../base/steps';

export interface SessionRow {
  /** The hash of the token: nobody can sign in with a copy of the database. */
  id: string;
  user_id: number;
  device: string;
  created_at: number;
  /** The IP address and time of the last use. */
  ip?: string;
  last_active?: number;
}

/** A request that a code confirms: a sign-up, the second step of a sign-in, a password reset, a new email address. */
export interface TicketRow {
  id: string;
  kind: 'register' | '2fa' | 'reset' | 'email';
  email: string;
  code: string;
  expires: number;
  user_id?: number;
  account?: { username: string; password: string; ref?: string };
  /** The hash of the new password, until the second step is done. */
  password?: string;
}

/** The authenticator app of an account. */
interface AuthenticatorRow {
  user_id: number;
  /** The secret shared with the app, sealed. */
  secret: string;
  /** Whether a first code was right. */
  confirmed?: boolean;
  /** The step of the last code, so that none works twice. */
  used?: number;
}

/** A backup code, as a keyed hash. */
interface BackupCodeRow {
  user_id: number;
  mark: string;
}

/** An account that the staff has banned. */
interface AccountBanRow {
  user_id: number;
  /** Shown when they try to sign in. */
  reason: string;
  by_id: number;
  created_at: number;
  /** Banned along with an IP address, and free again with it. */
  by_address?: boolean;
}

/** A device that a ban has signed out, by the hash of its token. */
interface BannedSessionRow {
  id: string;
  user_id: number;
}

/** IP addresses that somebody has used. They stay when the devices are signed out. */
interface AddressRow {
  user_id: number;
  ip: string;
  seen_at: number;
}

/** Nobody can sign up from a banned IP address. */
interface AddressBanRow {
  ip: string;
  reason: string;
  by_id: number;
  created_at: number;
}

declare module '../base/database' {
  interface Tables {
    account_bans: AccountBanRow;
    address_bans: AddressBanRow;
    addresses: AddressRow;
    banned_sessions: BannedSessionRow;
    sessions: SessionRow;
    left_sessions: { id: string; user_id: number; left_at: number };
    tickets: TicketRow;
    authenticators: AuthenticatorRow;
    backup_codes: BackupCodeRow;
  }
}

export const steps: Step[] = [
  `CREATE TABLE sessions (
     id TEXT PRIMARY KEY,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     device TEXT NOT NULL,
     created_at INTEGER NOT NULL
   );
   CREATE INDEX sessions_by_user ON sessions (user_id);
   CREATE TABLE tickets (
     id TEXT PRIMARY KEY,
     kind TEXT NOT NULL,
     email TEXT NOT NULL,
     code TEXT NOT NULL,
     expires INTEGER NOT NULL,
     user_id INTEGER REFERENCES users ON DELETE CASCADE,
     account JSON
   );`,
  (db, journal) => {
    for (const row of journal?.rows<SessionRow>('sessions') ?? []) db.add('sessions', row);
    for (const row of journal?.rows<TicketRow>('tickets') ?? []) db.add('tickets', row);
  },
  `ALTER TABLE sessions ADD COLUMN ip TEXT;
   ALTER TABLE sessions ADD COLUMN last_active INTEGER;
   ALTER TABLE users ADD COLUMN gone BOOL;`,
  `CREATE TABLE authenticators (
     user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     secret TEXT NOT NULL,
     confirmed BOOL,
     used INTEGER
   );
   CREATE TABLE backup_codes (
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     mark TEXT NOT NULL,
     PRIMARY KEY (user_id, mark)
   ) WITHOUT ROWID;`,
  'ALTER TABLE tickets ADD COLUMN password TEXT',
  `CREATE TABLE account_bans (
     user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     reason TEXT NOT NULL,
     by_id INTEGER NOT NULL,
     created_at INTEGER NOT NULL
   );`,
  `CREATE TABLE addresses (
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     ip TEXT NOT NULL,
     seen_at INTEGER NOT NULL,
     PRIMARY KEY (user_id, ip)
   ) WITHOUT ROWID;
   CREATE INDEX addresses_by_ip ON addresses (ip);
   INSERT OR IGNORE INTO addresses SELECT user_id, ip, coalesce(last_active, created_at) FROM sessions WHERE ip <> '';
   CREATE TABLE address_bans (ip TEXT PRIMARY KEY, reason TEXT NOT NULL, by_id INTEGER NOT NULL, created_at INTEGER NOT NULL);`,
  `CREATE TABLE banned_sessions (
     id TEXT PRIMARY KEY,
     user_id INTEGER NOT NULL REFERENCES account_bans ON DELETE CASCADE
   ) WITHOUT ROWID;
   CREATE INDEX banned_sessions_by_user ON banned_sessions (user_id);`,
  'ALTER TABLE account_bans ADD COLUMN by_address BOOL',
  'CREATE INDEX tickets_by_user ON tickets (user_id)',
  // Codes end with the old password or address: whoever knew them may have asked for one.
  `CREATE TRIGGER codes_end AFTER UPDATE OF password, email ON users WHEN OLD.password IS NOT NEW.password OR OLD.email IS NOT NEW.email
   BEGIN DELETE FROM tickets WHERE user_id = NEW.id; END;`,
  `CREATE TABLE left_sessions (
     id TEXT PRIMARY KEY,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     left_at INTEGER NOT NULL
   ) WITHOUT ROWID;
   CREATE INDEX left_sessions_by_user ON left_sessions (user_id, left_at);`,
];

import type { WithdrawalRequest, WithdrawMethod } from '#common/records/wallet';
import type { Step } from '../base/steps';

/** Accounts of the service itself. */
export type House =
  /** Where money comes from and goes to that isn't held here: banks, cards. It owes what all the others have. */
  | 'outside'
  /** What the service keeps of other people's deals. */
  | 'fees'
  /** What it has sold itself. */
  | 'sales'
  /** Prizes of giveaways that aren't drawn yet. */
  | 'giveaways'
  /** What people want paid out, until somebody has decided. */
  | 'withdrawals'
  /** What people give for the service itself, less what was spent of it. */
  | 'project';

export interface AccountRow {
  id: number;
  user_id?: number;
  name?: House;
  /** Kopecks. A person's never goes below nothing. */
  balance: number;
  /** So many of them can only be spent here: what new accounts begin with. Whoever is given some of it has it in the same way. */
  tied: number;
}

/** One line of the books. The lines of an operation add up to nothing. */
export interface EntryRow {
  id: number;
  operation: number;
  account_id: number;
  /** Kopecks: above nothing what came in, below it what went out. */
  amount: number;
  kind: string;
  /** The person on the other side. */
  other_id?: number;
  comment?: string;
  created_at: number;
}

export interface WithdrawalRow {
  id: number;
  user_id: number;
  /** Kopecks. */
  amount: number;
  method: WithdrawMethod;
  /** The number of a card or telephone, or a name in the game, as it was typed. */
  card: string;
  holder?: string;
  status: WithdrawalRequest['status'];
  /** Why it was rejected. */
  comment?: string;
  created_at: number;
  processed_at?: number;
}

declare module '../base/database' {
  interface Tables {
    accounts: AccountRow;
    entries: EntryRow;
    withdrawals: WithdrawalRow;
  }
}

export const steps: Step[] = [
  `CREATE TABLE accounts (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER UNIQUE,
     name TEXT UNIQUE,
     balance INTEGER NOT NULL DEFAULT 0,
     CHECK (user_id IS NULL OR balance >= 0)
   );
   CREATE TABLE entries (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     operation INTEGER NOT NULL,
     account_id INTEGER NOT NULL REFERENCES accounts,
     amount INTEGER NOT NULL,
     kind TEXT NOT NULL,
     other_id INTEGER,
     comment TEXT,
     created_at INTEGER NOT NULL
   );
   CREATE INDEX entries_by_account ON entries (account_id, id);`,
  `CREATE TABLE payments (
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     key TEXT NOT NULL,
     path TEXT NOT NULL,
     answer JSON NOT NULL,
     PRIMARY KEY (user_id, key, path)
   ) WITHOUT ROWID;`,
  `CREATE INDEX entries_by_time ON entries (account_id, created_at, id);
   CREATE TABLE withdrawals (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER NOT NULL,
     amount INTEGER NOT NULL,
     method TEXT NOT NULL,
     card TEXT NOT NULL,
     holder TEXT,
     status TEXT NOT NULL,
     comment TEXT,
     created_at INTEGER NOT NULL,
     processed_at INTEGER
   );
   CREATE INDEX withdrawals_by_user ON withdrawals (user_id, id);`,
  `INSERT INTO keyed SELECT user_id, key, path, answer, unixepoch() * 1000 FROM payments;
   DROP TABLE payments;`,
  // Of what accounts began with, as much is tied as they haven't spent yet.
  `ALTER TABLE accounts ADD COLUMN tied INTEGER NOT NULL DEFAULT 0;
   UPDATE accounts SET tied = max(0, min(balance,
     100000 + (SELECT CAST(total(amount) AS INTEGER) FROM entries WHERE account_id = accounts.id AND amount < 0)))
   WHERE user_id IS NOT NULL;`,
];

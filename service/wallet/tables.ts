import type { WithdrawalRequest, WithdrawMethod } from '#common/records/wallet';
import type { OperationKind } from '#common/types';
import type { Step } from '../base/steps';

/** Accounts of the service itself. */
export type House =
  /** Where money comes from and goes to that isn't held here: banks, cards. It owes what all the others have. */
  | 'outside'
  /** What the service keeps of other people's deals. */
  | 'fees'
  /** What it has sold itself. */
  | 'sales'
  /** What was paid for and hasn't begun: later months, prizes that nobody has won yet. */
  | 'ahead'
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

/** What people pay for, as their history calls it. */
export type Trade = OperationKind &
  ('bot_payment' | 'channel_sub' | 'gift' | 'giveaway' | 'market_buy' | 'paid_content' | 'premium' | 'shop');

/** What was paid for. Messages that get other numbers are followed. */
export type Thing = `${'bot' | 'chat' | 'giveaway' | 'message' | 'pack'} ${number}` | `${'gift' | 'good' | 'premium'} ${string}`;

/**
 * Somebody has paid for something. Who pays for several months or prizes at once has a deal for each of them, as each can
 * go to somebody else, or come back.
 */
export interface DealRow {
  id: number;
  buyer_id: number;
  /** Who has got the money: nobody while it waits, nor when the service sells. */
  seller_id?: number;
  kind: Trade;
  thing: Thing;
  /** The group or channel where it was sold: its figures count the deal, and what is paid ahead ends with it. */
  chat_id?: number;
  /** What the thing was called. */
  title?: string;
  /** Kopecks. */
  paid: number;
  /** So many of them are the service's. */
  fee: number;
  /** So many of them could only be spent. */
  tied: number;
  /** The time that was paid for. Without one, the thing is the buyer's for good. */
  since?: number;
  until?: number;
  /** What the buyer was shown before they paid. */
  seen?: unknown;
  /** The money lies with the service until it is clear whose it is. */
  waits: boolean;
  /** Kopecks that the buyer has got back. A deal ends with it. */
  back?: number;
  at: number;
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
    deals: DealRow;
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
  // Areas bring their earlier deals along.
  `CREATE TABLE deals (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     buyer_id INTEGER NOT NULL,
     seller_id INTEGER,
     kind TEXT NOT NULL,
     thing TEXT NOT NULL,
     title TEXT,
     paid INTEGER NOT NULL,
     fee INTEGER NOT NULL,
     tied INTEGER NOT NULL,
     since INTEGER,
     until INTEGER,
     seen JSON,
     waits BOOL NOT NULL,
     back INTEGER,
     at INTEGER NOT NULL
   );
   CREATE INDEX deals_by_thing ON deals (thing, buyer_id);
   CREATE INDEX deals_by_buyer ON deals (buyer_id);
   UPDATE accounts SET name = 'ahead' WHERE name = 'giveaways';`,
  `ALTER TABLE deals ADD COLUMN chat_id INTEGER;
   CREATE INDEX deals_by_chat ON deals (chat_id) WHERE back IS NULL;
   UPDATE deals SET chat_id = CAST(substr(thing, 6) AS INTEGER) WHERE thing LIKE 'chat %' AND kind <> 'market_buy';`,
];

import type { WithdrawalRequest, WithdrawMethod } from '#common/records/wallet';
import type { OperationKind } from '#common/types';
import type { Step } from '../base/steps';

/** Accounts of the service itself. */
export type HouseAccount =
  /** The world outside: banks and cards. Its balance is negative, the sum of all others. */
  | 'outside'
  /** The service's share of sales. */
  | 'fees'
  /** The service's own sales. */
  | 'sales'
  /** Held money: later months, prizes without a winner. */
  | 'ahead'
  /** Withdrawals that wait for a decision. */
  | 'withdrawals'
  /** Donations for the service itself, less its expenses. */
  | 'project';

export interface AccountRow {
  id: number;
  user_id?: number;
  name?: HouseAccount;
  /** Kopecks. A user's balance is never negative. */
  balance: number;
  /** How many of them can be spent here but not withdrawn. They come from the beginning balance, and stay tied when passed on. */
  tied: number;
}

/** A line of the books. The lines of an operation add up to zero. */
export interface EntryRow {
  id: number;
  operation: number;
  account_id: number;
  /** Kopecks: positive came in, negative went out. */
  amount: number;
  kind: string;
  /** The person on the other side. */
  other_id?: number;
  comment?: string;
  created_at: number;
}

/** The kinds of deals, named as in the buyer's history. */
export type Trade = OperationKind &
  ('bot_payment' | 'channel_sub' | 'gift' | 'giveaway' | 'market_buy' | 'paid_content' | 'premium' | 'shop');

/** What was paid for. Ids of messages are kept up to date when they move. */
export type Thing = `${'bot' | 'chat' | 'giveaway' | 'message' | 'pack'} ${number}` | `${'gift' | 'good' | 'premium'} ${string}`;

/** A purchase. Several months or prizes at once are a deal each, since each can go to somebody else or be refunded. */
export interface DealRow {
  id: number;
  buyer_id: number;
  /** Who got the money. Undefined while it is held, and when the service sells. */
  seller_id?: number;
  kind: Trade;
  thing: Thing;
  /** The group or channel where it was sold. Its statistics count the deal, and held money is refunded when the chat ends. */
  chat_id?: number;
  /** The thing's title at that time. */
  title?: string;
  /** Kopecks. */
  paid: number;
  /** The service's share of `paid`. */
  fee: number;
  /** How many of the kopecks were tied. */
  tied: number;
  /** The time that was paid for. Undefined for a lasting purchase. */
  since?: number;
  until?: number;
  /** What the card showed when the buyer paid. */
  seen?: unknown;
  /** The money is still held by the service. */
  waits: boolean;
  /** Kopecks that were refunded. This ends the deal. */
  back?: number;
  at: number;
}

export interface WithdrawalRow {
  id: number;
  user_id: number;
  /** Kopecks. */
  amount: number;
  method: WithdrawMethod;
  /** A card number, a phone number or a name in a game, as typed. */
  card: string;
  holder?: string;
  status: WithdrawalRequest['status'];
  /** The reason of a rejection. */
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
  // Of the beginning balance, what hasn't been spent yet is tied.
  `ALTER TABLE accounts ADD COLUMN tied INTEGER NOT NULL DEFAULT 0;
   UPDATE accounts SET tied = max(0, min(balance,
     100000 + (SELECT CAST(total(amount) AS INTEGER) FROM entries WHERE account_id = accounts.id AND amount < 0)))
   WHERE user_id IS NOT NULL;`,
  // Other areas copy their earlier purchases into this table.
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

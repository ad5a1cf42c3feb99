/*
 * Keeps the donations and expenses of the project and moves the matching money between accounts.
 * Each change has two halves, an entry in the books and a row in a table here, and both must be
 * made together, or the report would disagree with the account. Money comes from a person to the
 * project account and leaves it for the outside one.
 */
import type { Service } from '../base/service';
import type { Step } from '../base/steps';
import { book } from '../wallet/books';

/** All sums are in kopecks. */

export interface DonationRow {
  id: number;
  user_id: number;
  amount: number;
  comment?: string;
  anonymous?: boolean;
  created_at: number;
}

export interface ExpenseRow {
  id: number;
  title: string;
  amount: number;
  description?: string;
  created_at: number;
}

declare module '../base/database' {
  interface Tables {
    project_donations: DonationRow;
    project_expenses: ExpenseRow;
    /** The table has a single row. */
    project_goal: { id: number; title: string; amount: number };
  }
}

export const steps: Step[] = [
  `CREATE TABLE project_donations (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER NOT NULL,
     amount INTEGER NOT NULL,
     comment TEXT,
     anonymous BOOL,
     created_at INTEGER NOT NULL
   );
   CREATE TABLE project_expenses (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     title TEXT NOT NULL,
     amount INTEGER NOT NULL,
     description TEXT,
     created_at INTEGER NOT NULL
   );
   CREATE TABLE project_goal (id INTEGER PRIMARY KEY, title TEXT NOT NULL, amount INTEGER NOT NULL);`,
];

export function give(service: Service, donation: Omit<DonationRow, 'id'>): void {
  const { user_id, amount, comment, created_at } = donation;
  // The two amounts cancel out: a gift of 500 rubles is -50000 for the giver and 50000 for the
  // project. The project's side names the giver in other_id.
  const sides = [
    { account: user_id, amount: -amount, kind: 'project_donation', comment } as const,
    { account: 'project', amount, kind: 'project_donation', other_id: user_id } as const,
  ];
  // The booking goes first, so if it throws, no donation is listed.
  book(service, sides, created_at);
  service.db.add('project_donations', donation);
}

/** Books an expense. A negative amount takes it back. */
const move = (service: Service, amount: number): unknown =>
  book(service, [
    { account: 'project', amount: -amount, kind: 'project_donation' },
    { account: 'outside', amount, kind: 'project_donation' },
  ]);

export function spend(service: Service, expense: Omit<ExpenseRow, 'id'>): void {
  move(service, expense.amount);
  service.db.add('project_expenses', expense);
}

/**
 * The minus turns the expense around: for 64000, the project gets 64000 back and the outside
 * account loses as much.
 */
export function unspend(service: Service, { id, amount }: ExpenseRow): void {
  service.db.delete('project_expenses', id);
  move(service, -amount);
}

/*
 * Describes the shape in which the server's support report is accepted, from single expenses,
 * givers and gifts up to the whole summary. The page and its forms pass `supportSummary` with
 * their requests, and the drawing code relies on the lists and sums that get defaults here.
 */
import type { SupportSummary } from '#common/records/wallet';
import { all, checkUser, number, record, text, time } from '#core/records';

type Expense = SupportSummary['spending'][number];
type Giver = SupportSummary['top'][number];
type Gift = SupportSummary['recent'][number];

const expense = record<Expense>({ id: number, title: text, amount: number, created_at: time, description: text }, ['id', 'amount'], {
  title: '',
  created_at: 0,
});
const giver = record<Giver>({ user: checkUser, amount: number }, ['user', 'amount']);
/**
 * Unlike a giver in the top list, a gift may come without a user: the report then shows it as
 * anonymous.
 */
const gift = record<Gift>({ user: checkUser, amount: number, comment: text, created_at: time }, ['amount'], { created_at: 0 });

/** Every request for the report, or about a change of it, has this answer. */
export const supportSummary = record<SupportSummary>(
  {
    total: number,
    count: number,
    goal: number,
    goal_title: text,
    spent: number,
    left: number,
    my: number,
    spending: all(expense),
    top: all(giver),
    recent: all(gift),
  },
  ['total'],
  { count: 0, goal: 0, spent: 0, left: 0, spending: [], top: [], recent: [] },
);

/*
 * Checks the service's answer about boosts, with separate checks for a perk and for the purchase
 * offer nested in the status.
 */
import type { BoostPerk, BoostStatus } from '#common/records/boosts';
import { all, number, record, text } from '#core/records';

const perk = record<BoostPerk>({ key: text, level: number, title: text, text }, ['key'], { level: 0, title: '', text: '' });
const sale = record<NonNullable<BoostStatus['buy']>>({ price: number, days: number }, ['price']);

/**
 * `next`, `my_paid` and `buy` are neither required nor filled with a default, so readers have to
 * expect them missing.
 */
export const boostStatus = record<BoostStatus>(
  {
    level: number,
    votes: number,
    prev: number,
    next: number,
    slots: number,
    used: number,
    my_votes: number,
    my_paid: number,
    buy: sale,
    perks: all(perk),
    levels: all(number),
  },
  ['level', 'votes'],
  { prev: 0, slots: 1, used: 0, my_votes: 0, perks: [], levels: [] },
);

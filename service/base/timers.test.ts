/*
 * Drives `Timers` against a real SQLite file in a temporary folder, while vitest fakes both the
 * timeouts and `Date`. Each test registers handlers, starts the timers and advances the clock,
 * then compares what ran with what was printed or is left in the table. Days pass at once this
 * way, and retries fall at predictable moments.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Database } from './database';
import { refuse } from './refusal';
import { takeSteps } from './steps';
import { Timers } from './timers';

declare module './timers' {
  interface Due {
    'test work': { what: string };
    'test round': Record<string, never>;
  }
}

const DAY = 86_400_000;

function begin() {
  vi.useFakeTimers();
  const folder = mkdtempSync(join(tmpdir(), 'vantiro-'));
  const db = new Database(join(folder, 'vantiro.db'));
  // Even without areas, this creates the `timers` table, which belongs to the base steps.
  takeSteps(db, []);
  const printed: string[] = [];
  const timers = new Timers(db, (text) => printed.push(text));
  onTestFinished(() => {
    timers.end();
    db.close();
    vi.useRealTimers();
    rmSync(folder, { recursive: true });
  });
  return { db, timers, printed };
}

test('work that fails is tried again until it is done, others go on meanwhile, and what is refused is over', () => {
  const { db, timers, printed } = begin();
  const done: string[] = [];
  let broken = true;
  timers.on('test work', ({ what }) => {
    // Noted before the throw, so failed attempts count too: a rollback doesn't undo this array.
    done.push(what);
    if (what === 'draw' && broken) throw new Error('no prize');
    if (what === 'forbidden') refuse(403, 'Нет прав');
  });
  for (const what of ['draw', 'forbidden', 'other']) timers.set('test work', Date.now(), { what });
  timers.begin();
  vi.advanceTimersByTime(1000);
  expect(done).toEqual(['draw', 'forbidden', 'other']);
  expect(printed).toEqual([expect.stringContaining('no prize')]);
  // The second attempt, 60 s after the first, fails as well and doubles the pause: the third comes
  // at about 180 s.
  vi.advanceTimersByTime(61_000);
  broken = false;
  vi.advanceTimersByTime(200_000);
  expect(done.slice(3)).toEqual(['draw', 'draw']);
  expect(db.number`SELECT count(*) FROM timers`).toBe(0);
});

test("a moment in which nothing can be written doesn't stop the clock", () => {
  const { db, timers, printed } = begin();
  const done: string[] = [];
  timers.on('test work', ({ what }) => done.push(what));
  timers.begin();
  timers.set('test work', Date.now() + 1000, { what: 'late' });
  // Blocking DELETE stops the timer before its handler runs; blocking UPDATE also stops the
  // postponement, so the error reaches `run`, which tries again after 10 s.
  db.define(
    "CREATE TRIGGER full BEFORE DELETE ON timers BEGIN SELECT RAISE(FAIL, 'disk is full'); END; CREATE TRIGGER full2 BEFORE UPDATE ON timers BEGIN SELECT RAISE(FAIL, 'disk is full'); END",
  );
  vi.advanceTimersByTime(2000);
  expect(printed.join()).toContain('disk is full');
  db.define('DROP TRIGGER full; DROP TRIGGER full2');
  vi.advanceTimersByTime(60_000);
  expect(done).toEqual(['late']);
});

test('daily work is done every day, also after a clock that stood years ahead was put right', () => {
  const { timers } = begin();
  let rounds = 0;
  timers.every('test round', DAY, () => void rounds++);
  timers.begin();
  vi.advanceTimersByTime(2 * DAY + 60_000);
  expect(rounds).toBe(2);
  const now = Date.now();
  // The overdue round runs once, not 800 times, and the next is set about 801 days ahead.
  vi.setSystemTime(now + 800 * DAY);
  vi.advanceTimersByTime(60_000);
  expect(rounds).toBe(3);
  vi.setSystemTime(now);
  // The next check, at most 30 s away, replaces that distant row with one a day ahead; the extra
  // minute covers this delay.
  vi.advanceTimersByTime(DAY + 60_000);
  expect(rounds).toBe(4);
});

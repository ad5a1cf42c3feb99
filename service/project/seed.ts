/*
 * Fills the project with sample donations, expenses and a goal. It goes through the same ledger
 * functions as real requests, so the books and the lists agree from the start.
 */
import type { Seed } from '../base/seed';
import { give, spend } from './ledger';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/**
 * Sums here are in rubles and times in hours before now: 500 and 200 mean 50000 kopecks given 200
 * hours ago.
 */
const GIVEN: [who: string, rubles: number, hours: number, comment?: string, anonymous?: boolean][] = [
  ['kostya', 500, 200, 'За настолки, которые собрались благодаря вам'],
  ['marina', 1500, 150],
  ['timur', 900, 90, 'Больше кружек в стикерах!'],
  ['ilya', 700, 60],
  ['lena', 300, 30, 'Спасибо, что без рекламы'],
  ['sonya', 250, 5, 'Красивые кнопки', true],
];

export function seedProject(seed: Seed): void {
  const { service, now } = seed;
  for (const [who, rubles, hours, comment, anonymous] of GIVEN)
    give(service, { user_id: seed.user(who).id, amount: rubles * 100, comment, anonymous, created_at: now - hours * HOUR });
  // Expenses are already in kopecks, so this is 1800 rubles. Of 4150 rubles given, 1710 remain
  // after both.
  spend(service, { title: 'Аренда сервера', amount: 180_000, description: 'Месяц и резервные копии', created_at: now - 6 * DAY });
  spend(service, { title: 'Новый диск', amount: 64_000, created_at: now - 2 * DAY });
  service.db.put('project_goal', { id: 1, title: 'Сервер для звонков', amount: 1_000_000 });
}

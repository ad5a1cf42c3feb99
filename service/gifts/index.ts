import type { GiftCatalogItem } from '../../www/app/core/types';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';

/** What people can be given, and what they have. */

/** A gift that somebody owns. */
interface OwnedRow {
  id: number;
  user_id: number;
  gift: string;
  /** How it came to them. */
  acquired: string;
  created_at: number;
}

declare module '../base/database' {
  interface Tables {
    gifts: OwnedRow;
  }
}

const steps: Step[] = [
  `CREATE TABLE gifts (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     gift TEXT NOT NULL,
     acquired TEXT NOT NULL,
     created_at INTEGER NOT NULL
   );
   CREATE INDEX gifts_by_user ON gifts (user_id, id);`,
];

export const CATALOG: GiftCatalogItem[] = [
  { key: 'heart', name: 'Сердце', emoji: '❤️', price: 15, tier: 'common', bg: ['#ffb3c1', '#ff4d6d'] },
  { key: 'bear', name: 'Мишка', emoji: '🧸', price: 15, tier: 'common', bg: ['#f2d0a4', '#b5763a'] },
  { key: 'rose', name: 'Роза', emoji: '🌹', price: 25, tier: 'common', bg: ['#ffc2d1', '#c9184a'] },
  { key: 'cake', name: 'Торт', emoji: '🎂', price: 50, tier: 'rare', bg: ['#ffe5ec', '#ff8fab'] },
  { key: 'comet', name: 'Комета', emoji: '☄️', price: 100, tier: 'rare', bg: ['#34c759', '#30b0c7'] },
  { key: 'cup', name: 'Кубок', emoji: '🏆', price: 100, tier: 'epic', bg: ['#ffe566', '#f08c00'] },
  { key: 'rocket', name: 'Ракета', emoji: '🚀', price: 150, tier: 'epic', bg: ['#8ecae6', '#3a5ba0'] },
  { key: 'diamond', name: 'Алмаз', emoji: '💎', price: 300, tier: 'legendary', bg: ['#a0e9ff', '#3f7cff'] },
];

/** Puts a gift on somebody's shelf. */
export const grantGift = ({ db }: Service, user_id: number, gift: string, acquired: string) =>
  db.add('gifts', { user_id, gift, acquired, created_at: Date.now() });

function start({ routes }: Service): void {
  routes.on('GET /api/gifts/catalog', () => CATALOG);
}

export default { needs: ['people'], steps, start } satisfies Area;

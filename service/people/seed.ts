/*
 * Fills an empty service with a small circle of made-up people, their friendships and two
 * unanswered requests. The people are added first, because the pairs are written as usernames and
 * looked up to get ids.
 */
import type { Seed } from '../base/seed';
import type { UserRow } from './tables';

/**
 * The keys become usernames. The order counts too, since each person's times are derived from
 * their position.
 */
const PEOPLE: Record<string, Partial<UserRow> & { name: string }> = {
  anya: {
    name: 'Аня Ветрова',
    gender: 'f',
    color: 1,
    bio: 'Делаю сайты, собираю камни с дырочками',
    birth_date: '1996-05-14',
    city: 'Санкт-Петербург',
  },
  ilya: {
    name: 'Илья Кравцов',
    gender: 'm',
    color: 3,
    bio: 'Пишу про город и немного играю на гитаре',
    birth_date: '1994-11-02',
    city: 'Санкт-Петербург',
  },
  marina: { name: 'Марина Соколова', gender: 'f', color: 6, bio: 'Всегда в дороге', birth_date: '1993-06-21', city: 'Москва' },
  gleb: { name: 'Глеб Новиков', gender: 'm', color: 4, bio: 'Знаю, где сухие дрова', birth_date: '1990-09-09', city: 'Приозерск' },
  lena: { name: 'Лена Орлова', gender: 'f', color: 1, bio: 'Врач. Да, посмотрю', birth_date: '1994-03-03', city: 'Санкт-Петербург' },
  sonya: { name: 'Соня Лисицына', gender: 'f', color: 2, bio: 'Рисую кнопки', birth_date: '1998-12-28', city: 'Москва' },
  timur: { name: 'Тимур Ахметов', gender: 'm', color: 0, bio: 'Ищу кружку', birth_date: '1992-01-17', city: 'Казань' },
  kostya: {
    name: 'Костя Мельник',
    gender: 'm',
    color: 5,
    bio: 'Фотограф, игротехник, компас',
    birth_date: '1989-05-30',
    city: 'Санкт-Петербург',
  },
  viktor: { name: 'Виктор Ветров', gender: 'm', color: 4, bio: 'Дача', birth_date: '1961-02-20', city: 'Луга' },
  oksana: { name: 'Оксана Рябова', gender: 'f', color: 7, bio: 'Хозяйка Борща' },
  pavel: { name: 'Павел Сергеевич', gender: 'm', color: 3, bio: 'По делу' },
  dina: { name: 'Дина Белова', gender: 'f', color: 6, bio: 'Дом 14, второй подъезд' },
};

/**
 * In each pair the first has asked the second, which decides who sees a request as outgoing.
 */
const FRIENDS = 'anya marina, anya ilya, anya gleb, anya lena, anya sonya, anya timur, ilya gleb, ilya lena, ilya kostya';
/**
 * Left unaccepted, so the second of each pair has an incoming request to answer.
 */
const ASKED = 'dina anya, oksana ilya';

export function seedPeople(seed: Seed): void {
  const { now, service } = seed;
  const { db } = service;
  // `at` spreads the times: the first person was seen 4 minutes ago and joined 400 days ago, the
  // second 41 minutes and 391 days, the twelfth 411 minutes and 301 days.
  for (const [at, [username, person]] of Object.entries(PEOPLE).entries()) {
    db.add('users', {
      ...person,
      username,
      last_seen: now - (at * 37 + 4) * 60_000,
      created_at: now - (400 - at * 9) * 86_400_000,
    });
  }
  for (const [pairs, accepted] of [[FRIENDS, true] as const, [ASKED, false] as const])
    for (const two of pairs.split(', ')) {
      // The order of the words carries over into the columns, asker first.
      const [asked_by, user_id] = two.split(' ').map((name) => seed.user(name).id);
      db.add('friends', { asked_by, user_id, accepted });
    }
}

/*
 * Adds people to the first data, each with a chat of their own and some accepted friendships, and
 * then a few friend requests that are still open. The friends are looked up by username while the
 * people are being added, so those named there have to exist beforehand. The requests come last,
 * because they also name people from this table.
 */
import type { Seed } from '../base/seed';
import { privateChat } from '../chats/members';
import type { UserRow } from '../people/tables';

type Person = Pick<UserRow, 'name' | 'gender' | 'city' | 'bio'> & {
  /** The date of birth. With a year only, the birthday is today or later this month. */
  born?: string;
  /**
   * The name of an image in messages/seed, without its ending.
   */
  picture?: string;
  /**
   * Usernames, separated by single spaces.
   */
  friends?: string;
};

/** People whom those in the first chats may know. */
const PEOPLE: Record<string, Person> = {
  vera_zh: {
    name: 'Вера Жданова',
    gender: 'f',
    city: 'Москва',
    born: '1997',
    picture: 'dunes',
    bio: 'Учу детей химии',
    friends: 'marina ilya sonya',
  },
  oleg_boyko: {
    name: 'Олег Бойко',
    gender: 'm',
    city: 'Санкт-Петербург',
    born: '1991-08-19',
    bio: 'Чиню лодки',
    friends: 'gleb timur ilya',
  },
  konstantin_p: { name: 'Константин Преображенский', gender: 'm', city: 'Москва', born: '1992-03-27', friends: 'marina lena' },
  anyakim: {
    name: 'Аня Ким',
    gender: 'f',
    city: 'Владивосток',
    born: '1999-12-05',
    picture: 'fog',
    bio: 'Бегаю вдоль моря',
    friends: 'sonya',
  },
  ruslan: { name: 'Руслан Гареев', gender: 'm', city: 'Казань', born: '1988-02-11', bio: 'Эчпочмаки по субботам', friends: 'timur' },
  polina: { name: 'Полина Зимина', gender: 'f', city: 'Новосибирск', born: '2001-07-30', picture: 'night', friends: 'sonya marina' },
  arseny: { name: 'Арсений Чехов', gender: 'm', city: 'Москва', born: '2003-10-08', bio: 'Однофамилец' },
  tamara: {
    name: 'Тамара Григорьевна',
    gender: 'f',
    city: 'Петрозаводск',
    born: '1957',
    bio: 'Рассада, варенье, внуки',
    friends: 'viktor',
  },
  stepan: { name: 'Степан Лукин', gender: 'm', city: 'Нижний Новгород', born: '1985-04-02', picture: 'ridge', friends: 'gleb' },
  zhenya: {
    name: 'Женя Матвеева',
    gender: 'f',
    city: 'Санкт-Петербург',
    born: '1995-01-23',
    bio: 'Переводчик с кошачьего',
    friends: 'lena marina',
  },
};

/**
 * Pairs of usernames: the first has asked the second.
 */
const ASKED = 'vera_zh anya, oleg_boyko anya, anya konstantin_p, zhenya ilya';

export function seedFriends(seed: Seed): void {
  const { service, now } = seed;
  const { db } = service;
  // The Swedish locale writes the year first, so cutting four characters leaves the month and day
  // with their leading dash. Added to '1997', they make a full date whose birthday is today.
  const day = new Date(now).toLocaleDateString('sv').slice(4);
  // Takes out born, picture and friends, which are not stored under these names. The rest goes
  // into the row as it is.
  for (const [at, [username, { born, picture, friends, ...person }]] of Object.entries(PEOPLE).entries()) {
    // Colours repeat after eight people. The first person was last seen 9 minutes ago, the second
    // 62, the third 115.
    const user = db.add('users', {
      ...person,
      username,
      color: at % 8,
      avatar: picture && seed.upload(`messages/seed/${picture}.jpg`, 'image/jpeg'),
      birth_date: born?.length === 4 ? born + day : born,
      // To be found by age, people have to show it.
      privacy: { birthday: 'all' },
      last_seen: now - (at * 53 + 9) * 60_000,
    });
    // Both ends are the same person: this is the chat with oneself.
    privateChat(service, user.id, user.id);
    for (const friend of friends?.split(' ') ?? []) db.add('friends', { asked_by: user.id, user_id: seed.user(friend).id, accepted: true });
  }
  for (const two of ASKED.split(', ')) {
    const [asked_by, user_id] = two.split(' ').map((name) => seed.user(name).id);
    // Without accepted, the row is a request that waits for an answer.
    db.add('friends', { asked_by, user_id });
  }
}

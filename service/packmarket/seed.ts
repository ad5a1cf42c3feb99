/*
 * Puts the packs of the first data on the market and lets the named people buy them through the
 * same `take` that real purchases use. The packs, their stickers and the people must be there
 * already, because they are looked up by title and name. The sales are then moved into the past to
 * suit the day each pack was listed.
 */
import type { Seed } from '../base/seed';
import type { PackRow } from '../stickers/tables';
import { take } from '../stickers/taking';

const DAY = 86_400_000;

/** Offers in the first data, with their descriptions and buyers, the oldest first. */
const OFFERS: [title: string, description: string, takers: string][] = [
  ['Кот Борщ', 'Борщ видел дно каждой кастрюли и ничему не удивляется.', 'gleb timur sonya viktor dina'],
  ['Камни с дырочками', 'Собраны на берегу, нарисованы с натуры. Не двигаются.', 'marina kostya'],
  ['Грибная пора', 'Для тех, кто в субботу в шесть утра уже в лесу.', 'lena ilya'],
  ['Кружка нашлась', 'Стояла за чайником. Теперь она с вами в каждом чате.', 'marina ilya lena kostya'],
  ['Пельмени с характером', 'Восемь пельменей, восемь настроений. Сметана не входит.', 'marina timur kostya'],
  ['Всегда в дороге', 'Поезд, чемодан и погода на месте: прямо в тексте.', 'lena'],
  ['Капельки', 'Маленькие, но всё чувствуют.', 'marina ilya'],
];

/** Adds the offers and books their sales. */
export function seedMarket(seed: Seed): void {
  const { service, now } = seed;
  const { db } = service;
  for (const [at, [title, description, takers]] of OFFERS.entries()) {
    // The offers are three days apart: with seven of them, the first was listed 21 days ago and
    // the last 3 days ago.
    const listed_at = now - (OFFERS.length - at) * 3 * DAY;
    const found = db.one<PackRow>`SELECT * FROM packs WHERE title = ${title}`!;
    const pack = db.change('packs', found, { description, listed: true, listed_at });
    // Makes the pack's owner the owner of its pictures as well. A sticker keeps the address, an
    // upload only the id, hence the prefix.
    db.run`UPDATE uploads SET user_id = ${pack.owner_id} WHERE '/uploads/' || id IN (SELECT url FROM stickers WHERE pack_id = ${pack.id})`;
    // Remembers the last entry, so that the update below moves only the entries of this pack's
    // sales to one day after its listing.
    const before = db.number`SELECT max(id) FROM entries`;
    for (const name of takers.split(' ')) take(service, pack, seed.user(name));
    db.run`UPDATE entries SET created_at = ${listed_at + DAY} WHERE id > ${before} AND kind IN ('market_buy', 'market_sale')`;
  }
}

/*
 * Finds GIFs by words, both for the app's own picker and for the inline bot, and lets people save
 * uploads as their own. One table holds shared and personal rows, told apart by whether `user_id`
 * is set. Both ways of searching go through `findGifs`; only the route passes a user, so the bot
 * offers nothing that somebody has saved. The seed adds the shared rows.
 */
import { folded } from '#common/messages/plaintext';
import type { PictureMedia } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import type { Bot } from '../bots';
import { keepsFiles, uploaded } from '../uploads/files';

/** GIFs: some for everybody, and those that people have saved. */

interface GifRow {
  id: number;
  /** Missing for those that everybody has. */
  user_id?: number;
  url: string;
  /** The words by which it is found. */
  name: string;
  w?: number;
  h?: number;
}

declare module '../base/database' {
  interface Tables {
    gifs: GifRow;
  }
}

const steps: Step[] = [
  `CREATE TABLE gifs (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER REFERENCES users ON DELETE CASCADE,
     url TEXT NOT NULL,
     name TEXT NOT NULL,
     w INTEGER,
     h INTEGER
   );
   CREATE INDEX gifs_by_user ON gifs (user_id);`,
  keepsFiles('gifs'),
];

/**
 * The limit is applied after the words are compared, so it counts matches and not the rows that
 * were read.
 */
const MOST = 100;

/** GIFs that fit all the words, the person's own first. */
function findGifs({ db }: Service, asked: string, user?: number): PictureMedia[] {
  // If nothing is left of the request, the split gives one empty word. Every name includes that,
  // so an empty search lists the newest GIFs.
  const words = folded(asked).split(/\s+/);
  // `user_id IS NULL` is 0 for personal rows and 1 for shared ones, which puts the personal ones
  // first.
  return db.all<GifRow>`SELECT * FROM gifs WHERE user_id IS NULL OR user_id = ${user} ORDER BY user_id IS NULL, id DESC`
    .filter(({ name }) => words.every((word) => folded(name).includes(word)))
    .slice(0, MOST)
    .map(({ url, name, w, h }) => ({ url, name, w, h }));
}

/** The inline bot that finds GIFs in any chat. */
const GIF_BOT: Bot = {
  name: 'Гифки',
  username: 'gif_bot',
  bio: 'В любом чате напишите @gif_bot и слово: закат, кот, спасибо',
  placeholder: 'Что показать? Закат, кот, спасибо…',
  answer: () => 'Зовите меня в любом чате: @gif_bot и слово. Например, @gif_bot закат',
  find: (service, words) =>
    findGifs(service, words).map((media) => ({
      id: media.url as string,
      type: 'gif' as const,
      thumb: media.url,
      title: media.name,
      message: { type: 'gif', media },
    })),
};

function start(service: Service): void {
  const { db, routes } = service;
  routes.on('GET /api/gifs', ({ me, query }) => findGifs(service, query.get('q') ?? '', me.id));

  routes.on('POST /api/gifs/save', ({ me, body }) => {
    const { url, file } = uploaded(service, body.url);
    if (!/^(?:image|video)\//.test(file.mime) || file.virus) refuse(400, 'Сохранить можно GIF или короткое видео');
    // A missing or zero side is left out instead of being stored as 0.
    const side = (value: unknown) => (value ? check.id(value, 'Размер') : undefined);
    // Saving the same GIF again replaces the row: there is no duplicate, and the new id moves it
    // to the front.
    db.run`DELETE FROM gifs WHERE user_id = ${me.id} AND url = ${url}`;
    db.add('gifs', { user_id: me.id, url, name: file.name, w: side(body.w), h: side(body.h) });
  });
}

/**
 * Without a `user_id` these belong to everybody. The words double as the title, so "кот" finds
 * "Кот, Борщ, ку-ку, стесняюсь".
 */
const LOOPS: Record<string, [words: string, height: number]> = {
  sunset: ['Закат, озеро, вечер, море', 220],
  campfire: ['Костёр, огонь, ночь, поход', 240],
  rain: ['Дождь, осень, город, грустно', 220],
  train: ['Поезд, еду, дорога, каникулы', 190],
  hide: ['Кот, Борщ, ку-ку, стесняюсь', 240],
  salute: ['Салют, праздник, ура, поздравляю', 240],
  yes: ['Да, точно, согласен', 240],
  thanks: ['Спасибо, благодарю, сердечки', 200],
};

export default {
  needs: ['uploads'],
  steps,
  start,
  bots: [GIF_BOT],
  seed(seed) {
    for (const [file, [name, h]] of Object.entries(LOOPS))
      seed.service.db.add('gifs', { url: seed.upload(`gifs/seed/${file}.gif`, 'image/gif'), name, w: 320, h });
  },
} satisfies Area;

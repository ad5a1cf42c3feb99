/*
 * Holds the perks of the subscription in a fixed table and turns each entry into one row of HTML,
 * in the order of the table. Neither the service nor the state of the user is read, so the rows
 * are the same for everybody.
 */
import { type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import type { Tint } from '#kit/rows';

/**
 * `perkRows` takes each tuple apart by position: icon, tint, title, text. The tint becomes a class
 * beside `tile`, so `orange` gives `tile orange`. Figures in the texts, such as 20 folders, are
 * plain words and don't follow a limit that changes elsewhere.
 */
const PERKS: [IconName, Tint, title: string, text: string][] = [
  ['bolt', 'orange', '3 голоса за сообщества', 'Повышайте уровень каналов, групп и ботов — можно все 3 голоса за один'],
  ['heart', 'pink', 'До 3 реакций', 'Ставьте сразу несколько реакций на одно сообщение'],
  ['sticker', 'green', 'Премиум-стикеры', 'Анимированные премиум-наборы бесплатно'],
  ['video', 'blue', 'Видео-аватар', 'Живое видео вместо фото в профиле'],
  ['image', 'cyan', 'Видео-обложка', 'Анимированный фон шапки профиля'],
  ['palette', 'violet', 'Оформление профиля', 'Цвет профиля, сияющая рамка аватарки'],
  ['smile', 'orange', 'Эмодзи-статус', 'Анимированный эмодзи рядом с именем везде'],
  ['brush', 'pink', 'Градиентный ник', 'Имя переливается цветами в чатах и профиле'],
  ['crown', 'orange', 'Значок Premium', 'Особый статус в чатах, ленте и профиле'],
  ['apps', 'blue', 'Иконка приложения', '9 стильных иконок на рабочем столе'],
  ['pin', 'red', '10 закреплённых чатов', 'Вместо 5 — все важные чаты всегда сверху'],
  ['sparkles', 'violet', 'Эксклюзивные цвета', 'Золотой, аврора, закат и ночь для всего приложения'],
  ['folder', 'cyan', 'До 20 папок чатов', 'Вместо 3 — разложите все чаты по полочкам'],
  ['users', 'green', 'До 5 аккаунтов', 'Переключайтесь между аккаунтами в одно касание'],
  ['heartFill', 'red', 'Поддержка Vantiro', 'Вы помогаете развивать мессенджер'],
];

/** What comes with the subscription. */
export const perkRows = (): Html[] =>
  PERKS.map(
    ([name, tint, title, text]) =>
      html`<div class="item"><span class="tile ${tint}">${icon(name, 20)}</span><span class="grow">${title}<small>${text}</small></span></div>`,
  );

/** Translations for messages of the first data, which need no server. */
export const TEXTS: Record<'ru' | 'en', string>[] = [
  {
    ru: 'Не каждое облако к дождю. Некоторые просто проплывают мимо',
    en: 'Not every cloud means rain. Some are just passing by',
  },
  {
    ru: 'Привет! Еду. Вагон тихий, место у окна, чай в подстаканнике',
    en: 'Hi! On my way. A quiet carriage, a window seat, and tea in a proper glass holder',
  },
  { ru: 'Ого, какие виды! Это всё за сегодня?', en: 'Wow, what views! All of it today?' },
  { ru: 'За последний час. Смотри, как летит', en: 'In the last hour. Look how it flies' },
  { ru: 'Вижу. Вагон второй, встречу на платформе', en: "I see it. Second carriage, I'll meet you on the platform" },
  { ru: 'Да! Где встречаемся?', en: 'Yes! Where do we meet?' },
  { ru: 'У метро, где продают пышки', en: 'By the metro, where they sell doughnuts' },
  { ru: 'Договорились, в семь у метро', en: 'Deal, at seven by the metro' },
];

/** Transcripts for recordings of the first data, by file name. */
export const SAID = new Map([
  ['hum.webm', 'Мм-м, мм-мм-мм, на-на-на… И вот так третий день!'],
  ['birds.webm', '(поёт соловей)'],
  ['fire.webm', '(трещит костёр) Горит! Сам развёл!'],
]);

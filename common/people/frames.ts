/** The rings that an avatar can wear: their keys, which are also the classes of their looks, and their names. */
export const FRAMES: readonly [key: string, name: string][] = [
  ['frame_gold', 'Золото'],
  ['frame_neon', 'Неон'],
  ['frame_fire', 'Пламя'],
  ['frame_ice', 'Лёд'],
  ['frame_rainbow', 'Радуга'],
  ['frame_hearts', 'Сердечки'],
  ['frame_galaxy', 'Галактика'],
  ['frame_crown', 'Королевская'],
];

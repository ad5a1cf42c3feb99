/** Rings around avatars. The keys are also their CSS classes. */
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
